import { HOUR_MS } from '../../foundation/time/durations';
import type { Message } from '../../storage';
import { type BotReply, readDate, readEntryText, readMail, readReply, type WinlinkGateway } from './bot-replies';
import { isFullMessage, isSameWrapped, joinWrapped, withoutBlanks } from './wrapped-lines';

/** What the conversation with the Winlink bot has come to. */
export interface WinlinkState {
  readonly login: WinlinkLogin;
  /** The newest list of the mailbox, from when its first line came. */
  readonly inbox: { readonly at: number; readonly entries: readonly InboxEntry[] } | null;
  /** Every mail that was read, the newest first. */
  readonly reads: readonly MailRead[];
  readonly waiting: { readonly count: number; readonly at: number } | null;
  readonly gateways: { readonly at: number; readonly list: readonly WinlinkGateway[] } | null;
  readonly lastReply: { readonly text: string; readonly at: number } | null;
  /** A message that was begun and not sent: the bot takes everything for a line of it. */
  readonly draft: { readonly to: string; readonly at: number } | null;
  /** The ids of what was sent as a line of such a message, and so is no command, whatever it begins with. */
  readonly mailLines: ReadonlySet<string>;
  /** The ids of login checks that came once more after Winlink had taken their answer. Nothing may answer them. */
  readonly lateChecks: ReadonlySet<string>;
}

export type WinlinkLogin =
  | { readonly kind: 'unknown' }
  | LoginChallenge
  | {
      readonly kind: 'in';
      readonly at: number;
      readonly until: number;
      readonly line: string;
      /** The command that the login check held back, until another one is sent. */
      readonly resend: SentCommand | null;
    }
  | { readonly kind: 'expired'; readonly at: number; readonly until: number }
  | { readonly kind: 'locked'; readonly at: number; readonly until: number; readonly line: string }
  | { readonly kind: 'no-account'; readonly at: number; readonly callsign: string; readonly line: string }
  | { readonly kind: 'out'; readonly at: number; readonly line: string };

/** The bot asks for three characters of the password, by their places. */
export interface LoginChallenge {
  readonly kind: 'challenged';
  readonly challenge: string;
  readonly positions: readonly number[];
  readonly at: number;
  /** Known once an answer was wrong. */
  readonly attemptsRemaining: number | null;
  readonly answeredAt: number | null;
  /** Winlink has acknowledged the answer: it takes what comes next for something else. */
  readonly hasAnswer: boolean;
  readonly blocked: SentCommand | null;
}

export interface SentCommand {
  readonly text: string;
  readonly at: number;
}

/** Its number counts for this list alone. */
export interface InboxEntry {
  readonly number: number;
  readonly at: number | null;
  /** As the bot wrote it. */
  readonly atRaw: string;
  readonly subject: string;
  readonly bytes: number | null;
  /** False while the rest of its line is on its way. */
  readonly complete: boolean;
  readonly deleted: boolean;
}

export interface MailRead {
  /** Of the message that brought its beginning. */
  readonly id: string;
  readonly number: number | null;
  /** Null, like the sender, where the text doesn't name them. */
  readonly subject: string | null;
  readonly from: string | null;
  readonly body: string;
  /** The message that brought its end. */
  readonly lastLine: string;
  readonly at: number;
  readonly lastAt: number;
  /** When the list came that it was read from. */
  readonly listAt: number | null;
  /** As that list wrote it: of two mails about the same, it tells which one this is. */
  readonly dateRaw: string | null;
  readonly deleted: boolean;
}

/** What the bot asks, and a message that is open there, are forgotten after this time. */
export const LAPSE_MS = 2 * HOUR_MS;
/** Winlink greets whoever has answered well. When nothing comes for so long, the greeting got lost. */
const GREETING_MS = 300_000;

export function deriveWinlinkState(messages: readonly Message[], now: number): WinlinkState {
  const dialogue = new Dialogue();
  for (const message of [...messages].sort((a, b) => a.createdAt - b.createdAt)) {
    const { id, direction, text, createdAt } = message;
    if (direction === 'out') dialogue.said(message);
    else dialogue.heard(text, createdAt, id);
  }
  return dialogue.standAt(now);
}

interface OpenEntry {
  readonly number: number;
  readonly date: string;
  text: string;
  /** With its blanks. */
  lastLine: string;
  deleted: boolean;
}

interface Listing {
  readonly at: number;
  readonly entries: OpenEntry[];
}

interface OpenRead {
  readonly id: string;
  readonly number: number | null;
  readonly at: number;
  readonly listing: Listing | null;
  text: string;
  lastLine: string;
  lastAt: number;
  deleted: boolean;
}

/** Reads the conversation line by line. */
class Dialogue {
  private login: WinlinkLogin = { kind: 'unknown' };
  private challengeSeenAt = 0;
  /** The check that Winlink let the station in after. */
  private passedCheck: string | null = null;
  /** The last command while nothing has been heard since. */
  private unanswered: SentCommand | null = null;
  /** The mails that were asked for and haven't come yet, by their numbers. */
  private asked: readonly number[] = [];
  private asksForGateways = false;
  private asksForList = false;
  /** What a line goes on with that isn't one of the bot's own sentences. */
  private continues: OpenEntry | 'read' | null = null;
  private listing: Listing | null = null;
  private readonly reads: OpenRead[] = [];
  private waiting: WinlinkState['waiting'] = null;
  private gateways: { readonly at: number; readonly list: WinlinkGateway[] } | null = null;
  private lastReply: WinlinkState['lastReply'] = null;
  private draft: WinlinkState['draft'] = null;
  private readonly mailLines = new Set<string>();
  private readonly lateChecks = new Set<string>();

  said({ text: said, createdAt: at, id, state }: Message): void {
    const text = said.trim();
    if (this.draft && at - this.draft.at < LAPSE_MS && !/^\/EX$/i.test(text)) this.mailLines.add(id);
    if (this.login.kind === 'challenged') {
      if (this.isAsked(this.login, at)) {
        this.login = { ...this.login, answeredAt: at, hasAnswer: this.login.hasAnswer || state === 'acked' };
        return;
      }
      this.login = { kind: 'unknown' };
    }
    this.unanswered = { text, at };
    if (this.login.kind === 'in') this.login = { ...this.login, resend: null };
    const [, number] = /^R\s*([0-9])$/i.exec(text) ?? [];
    if (number !== undefined) this.asked = [...this.asked, Number(number)];
    if (/^G\s*[0-9]?$/i.test(text)) this.asksForGateways = true;
    if (/^L$/i.test(text)) this.asksForList = true;
    // The saved names and the help come as plain text, like a mail.
    if (/^(?:AL|\?)$/i.test(text)) this.asked = [];
    if (/^AL$/i.test(text)) this.continues = null;
  }

  heard(text: string, at: number, id: string): void {
    const line = text.trim();
    const reply = readReply(line);
    if (reply.kind === 'challenge' && this.hasPassed(reply.digits, at)) {
      this.lateChecks.add(id);
      return;
    }
    // Winlink says so whenever it hears a beacon, in the middle of anything else.
    if (reply.kind === 'waiting') {
      this.waiting = { count: reply.count, at };
      return;
    }
    const blocked = this.unanswered;
    this.unanswered = null;
    if (reply.kind === 'text' || (reply.kind === 'labelled' && this.isMail(line, blocked))) {
      this.goOn(text, at, id);
      return;
    }
    this.continues = null;
    this.asked = [];
    switch (reply.kind) {
      case 'challenge':
        this.challenged(reply.digits, at, blocked);
        break;
      case 'wrong-answer':
        if (this.login.kind !== 'challenged') {
          this.lastReply = { text: line, at };
          break;
        }
        this.challengeSeenAt = at;
        this.login = {
          ...this.login,
          attemptsRemaining: reply.attemptsRemaining,
          answeredAt: null,
          hasAnswer: false,
        };
        break;
      case 'hello': {
        const resend = this.login.kind === 'challenged' ? this.login.blocked : null;
        if (this.login.kind === 'challenged') this.passedCheck = this.login.challenge;
        this.login = { kind: 'in', at, until: at + reply.hours * HOUR_MS, line, resend };
        break;
      }
      case 'locked':
        this.login = { kind: 'locked', at, until: at + reply.hours * HOUR_MS, line };
        break;
      case 'no-account':
        this.draft = null;
        this.login = { kind: 'no-account', at, callsign: reply.callsign, line };
        break;
      case 'logged-out':
        this.draft = null;
        this.login = { kind: 'out', at, line };
        break;
      case 'no-mail':
        this.listing = { at, entries: [] };
        this.waiting = null;
        break;
      case 'entry':
        this.listed(reply, text, at);
        break;
      case 'deleted':
        this.deleted(reply.number);
        this.lastReply = { text: line, at };
        break;
      case 'gateway':
        this.found(reply.gateway, at);
        break;
      case 'opened':
        this.draft = { to: reply.to, at };
        this.lastReply = { text: line, at };
        break;
      case 'sent':
      case 'refused':
        if (reply.kind === 'sent' || reply.closes) this.draft = null;
        this.lastReply = { text: line, at };
        break;
      case 'labelled':
      case 'answer':
        this.lastReply = { text: line, at };
    }
  }

  standAt(now: number): WinlinkState {
    const { listing, waiting, gateways, lastReply, draft, mailLines, lateChecks } = this;
    return {
      login: this.loginAt(now),
      inbox: listing && {
        at: listing.at,
        // They may have overtaken each other on their way.
        entries: listing.entries.map(finishEntry).sort((a, b) => a.number - b.number),
      },
      reads: newestOfEach(this.reads.map(finishRead).reverse()),
      waiting,
      gateways,
      lastReply,
      draft: draft && now - draft.at < LAPSE_MS ? draft : null,
      mailLines,
      lateChecks,
    };
  }

  /** Winlink draws new digits for each check. The same ones during a login are a copy that was long on its way. */
  private hasPassed(digits: string, at: number): boolean {
    return this.login.kind === 'in' && at < this.login.until && digits === this.passedCheck;
  }

  private challenged(challenge: string, at: number, blocked: SentCommand | null): void {
    const { login } = this;
    // The bot says it again when it has missed the answer.
    const isRepeated =
      login.kind === 'challenged' && login.challenge === challenge && at - this.challengeSeenAt < LAPSE_MS;
    this.challengeSeenAt = at;
    if (isRepeated) return;
    this.draft = null;
    this.login = {
      kind: 'challenged',
      challenge,
      positions: [...challenge].map(Number),
      at,
      attemptsRemaining: null,
      answeredAt: null,
      hasAnswer: false,
      blocked,
    };
  }

  private listed(
    { number, date, text }: Extract<BotReply, { readonly kind: 'entry' }>,
    lastLine: string,
    at: number,
  ): void {
    const known = this.listing?.entries.find((entry) => entry.number === number);
    // Lines come twice and overtake each other, so the first one of a new list may be any.
    const isCopy = !this.asksForList && known?.date === date && known.text.startsWith(text.trim());
    const entry = isCopy ? known : { number, date, text, lastLine, deleted: false };
    this.continues = isWhole({ text }) ? null : entry;
    if (isCopy) return;
    if (!this.listing || this.asksForList || known) this.listing = { at, entries: [] };
    this.asksForList = false;
    this.listing.entries.push(entry);
    this.waiting = null;
  }

  private deleted(number: number): void {
    const { listing } = this;
    const entry = listing?.entries.find((one) => one.number === number);
    if (entry) entry.deleted = true;
    for (const read of this.reads) {
      // It may have been read from an earlier list, in which it had another number.
      const isIt =
        read.listing?.at === listing?.at ? placeOf(read).number === number : entry && isSameMail(read, entry);
      if (isIt) read.deleted = true;
    }
  }

  private found(gateway: WinlinkGateway, at: number): void {
    if (!this.gateways || this.asksForGateways) this.gateways = { at, list: [] };
    this.asksForGateways = false;
    const { list } = this.gateways;
    if (!list.some(({ callsign }) => callsign === gateway.callsign)) list.push(gateway);
  }

  /** Whether a line with a label belongs to a mail or to the mailbox's list, since nobody has asked for one. */
  private isMail(line: string, command: SentCommand | null): boolean {
    return readMail(line) !== null || this.asked.length > 0 || (this.continues !== null && command === null);
  }

  /** A line of a mail or of the mailbox's list, or something that the bot has never said before. */
  private goOn(text: string, at: number, id: string): void {
    const line = text.trim();
    const { continues, listing, asked } = this;
    const isMail = readMail(line) !== null;
    const next = asked.find((number) => this.isBeginning(line, number));
    if (continues && continues !== 'read' && !isMail && next === undefined) {
      // What a copy goes on with is known as well.
      if (!isWhole(continues)) {
        continues.text = joinWrapped(continues.text, continues.lastLine, text);
        continues.lastLine = text;
      }
      if (isWhole(continues)) this.continues = null;
      return;
    }
    const open = continues === 'read' ? this.reads.at(-1) : undefined;
    if (open) {
      const isNamed = readMail(open.text) !== null;
      // Its subject, or its sender, was too long for one message.
      const isBegun = !isNamed && this.isBeginning(open.text, open.number);
      if (next === undefined && (isBegun || !isMail)) {
        open.text = joinWrapped(open.text, open.lastLine, text);
        open.lastLine = text;
        open.lastAt = at;
        return;
      }
      // Its end was heard before its beginning.
      if (!isNamed && isMail && next !== open.number && this.isBeginning(line, open.number)) {
        open.text = joinWrapped(line, text, open.text);
        open.lastAt = at;
        return;
      }
    }
    const number = next ?? asked.at(-1) ?? null;
    if (number === null && !isMail) {
      this.lastReply = { text: line, at };
      return;
    }
    this.reads.push({ id, number, at, listing, text, lastLine: text, lastAt: at, deleted: false });
    this.asked = asked.filter((one, place) => one !== number || place !== asked.indexOf(one));
    this.continues = 'read';
  }

  /** Whether the mail with that number begins like this, as the list has it. */
  private isBeginning(text: string, number: number | null): boolean {
    const entry = this.listing?.entries.find((one) => one.number === number);
    if (!entry) return false;
    const beginning = `${withoutBlanks(readEntryText(entry.text).subject)}${isWhole(entry) ? 'Fm:' : ''}`;
    const begun = withoutBlanks(text);
    return beginning.startsWith(begun) || begun.startsWith(beginning);
  }

  /** Whether Winlink takes the next text for an answer to its check, or is still looking at one. */
  private isAsked({ answeredAt, hasAnswer }: LoginChallenge, now: number): boolean {
    const lapse = hasAnswer ? GREETING_MS : LAPSE_MS;
    return now - Math.max(this.challengeSeenAt, answeredAt ?? 0) < lapse;
  }

  private loginAt(now: number): WinlinkLogin {
    const { login } = this;
    switch (login.kind) {
      case 'in':
        return login.until <= now ? { kind: 'expired', at: login.at, until: login.until } : login;
      case 'locked':
        return login.until <= now ? { kind: 'unknown' } : login;
      case 'challenged':
        return this.isAsked(login, now) ? login : { kind: 'unknown' };
      default:
        return login;
    }
  }
}

/** Where a mail stands in its list. When it is another one than was asked for last, its subject tells. */
function placeOf({ text, listing, number }: OpenRead): Pick<MailRead, 'number' | 'dateRaw'> {
  const subject = readMail(text)?.subject ?? null;
  const isAskedFor = (entry: OpenEntry) => entry.number === number;
  const isAlike = (entry: OpenEntry) => subject !== null && isSameWrapped(readEntryText(entry.text).subject, subject);
  const alike = listing?.entries.filter(isAlike) ?? [];
  const entry = alike.find(isAskedFor) ?? alike[0] ?? listing?.entries.find(isAskedFor);
  return { number: entry?.number ?? number, dateRaw: entry?.date ?? null };
}

function isSameMail(read: OpenRead, { date, text }: OpenEntry): boolean {
  const subject = readMail(read.text)?.subject;
  return placeOf(read).dateRaw === date && subject !== undefined && isSameWrapped(subject, readEntryText(text).subject);
}

function isWhole({ text }: Pick<OpenEntry, 'text'>): boolean {
  return readEntryText(text).bytes !== null;
}

function finishEntry({ number, date, text, deleted }: OpenEntry): InboxEntry {
  const { subject, bytes } = readEntryText(text);
  return { number, at: readDate(date), atRaw: date, subject, bytes, complete: bytes !== null, deleted };
}

function finishRead(read: OpenRead): MailRead {
  const { id, text, lastLine, at, lastAt, listing, deleted } = read;
  const mail = readMail(text) ?? { subject: null, from: null, body: text.trim() };
  return { id, ...placeOf(read), ...mail, lastLine, at, lastAt, listAt: listing?.at ?? null, deleted };
}

/**
 * The same mail can be read again and again. It stays the one that was read first, with the text that came last, but
 * keeps a longer one until that is whole.
 */
function newestOfEach(reads: readonly MailRead[]): readonly MailRead[] {
  const mails: MailRead[] = [];
  for (const read of reads) {
    const place = mails.findIndex((mail) => isReadAgain(mail, read));
    const mail = mails[place];
    if (mail) {
      const { body, lastLine } = breaksOff(mail, read.body) ? read : mail;
      mails[place] = { ...mail, id: read.id, body, lastLine };
    } else {
      mails.push(read);
    }
  }
  return mails;
}

/** Whether a mail ends where it does because its last message had no room for the next word of the longer text. */
function breaksOff({ body, lastLine }: MailRead, longer: string): boolean {
  const [next = ''] = longer.slice(body.length).trim().split(' ');
  return next !== '' && isFullMessage(`${lastLine.trim()} ${next}`);
}

function isReadAgain(mail: MailRead, earlier: MailRead): boolean {
  if (mail.subject !== earlier.subject || mail.from !== earlier.from) return false;
  if (mail.body === earlier.body) return true;
  const isBegun = mail.body.startsWith(earlier.body) || earlier.body.startsWith(mail.body);
  return isBegun && mail.dateRaw !== null && mail.dateRaw === earlier.dateRaw;
}
