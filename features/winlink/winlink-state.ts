import type { Message } from '../../storage';
import { LAPSE_MS, readReply, type WinlinkGateway } from './bot-replies';
import { LoginTalk } from './login/login-talk';
import { MailboxTalk } from './mailbox/mailbox-talk';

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

export function deriveWinlinkState(messages: readonly Message[], now: number): WinlinkState {
  const dialogue = new Dialogue();
  for (const message of [...messages].sort((a, b) => a.createdAt - b.createdAt)) {
    const { id, direction, text, createdAt } = message;
    if (direction === 'out') dialogue.said(message);
    else dialogue.heard(text, createdAt, id);
  }
  return dialogue.standAt(now);
}

/** Reads the conversation line by line. */
class Dialogue {
  private readonly login = new LoginTalk();
  private readonly mailbox = new MailboxTalk();
  /** The last command while nothing has been heard since. */
  private unanswered: SentCommand | null = null;
  private asksForGateways = false;
  private waiting: WinlinkState['waiting'] = null;
  private gateways: { readonly at: number; readonly list: WinlinkGateway[] } | null = null;
  private lastReply: WinlinkState['lastReply'] = null;
  private draft: WinlinkState['draft'] = null;
  private readonly mailLines = new Set<string>();
  private readonly lateChecks = new Set<string>();

  said({ text: said, createdAt: at, id, state }: Message): void {
    const text = said.trim();
    if (this.draft && at - this.draft.at < LAPSE_MS && !/^\/EX$/i.test(text)) this.mailLines.add(id);
    const isLoginAnswer = this.login.said(at, state === 'acked');
    if (isLoginAnswer) return;
    this.unanswered = { text, at };
    if (/^G\s*[0-9]?$/i.test(text)) this.asksForGateways = true;
    this.mailbox.said(text);
  }

  heard(text: string, at: number, id: string): void {
    const { login, mailbox } = this;
    const line = text.trim();
    const reply = readReply(line);
    if (reply.kind === 'challenge' && login.hasPassed(reply.digits, at)) {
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
    if (reply.kind === 'text' || (reply.kind === 'labelled' && mailbox.expects(line, blocked !== null))) {
      if (!mailbox.goOn(text, at, id)) this.lastReply = { text: line, at };
      return;
    }
    mailbox.interrupted();
    switch (reply.kind) {
      case 'challenge':
        if (login.challenged(reply.digits, at, blocked)) this.draft = null;
        break;
      case 'wrong-answer':
        if (!login.refused(reply.attemptsRemaining, at)) this.lastReply = { text: line, at };
        break;
      case 'hello':
        login.greeted(reply.hours, at, line);
        break;
      case 'locked':
        login.locked(reply.hours, at, line);
        break;
      case 'no-account':
        this.draft = null;
        login.ended({ kind: 'no-account', at, callsign: reply.callsign, line });
        break;
      case 'logged-out':
        this.draft = null;
        login.ended({ kind: 'out', at, line });
        break;
      case 'no-mail':
        mailbox.foundEmpty(at);
        this.waiting = null;
        break;
      case 'entry':
        if (mailbox.listed(reply, text, at)) this.waiting = null;
        break;
      case 'deleted':
        mailbox.deleted(reply.number);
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
    const { login, mailbox, waiting, gateways, lastReply, draft, mailLines, lateChecks } = this;
    return {
      login: login.standAt(now),
      inbox: mailbox.inbox(),
      reads: mailbox.mails(),
      waiting,
      gateways,
      lastReply,
      draft: draft && now - draft.at < LAPSE_MS ? draft : null,
      mailLines,
      lateChecks,
    };
  }

  private found(gateway: WinlinkGateway, at: number): void {
    if (!this.gateways || this.asksForGateways) this.gateways = { at, list: [] };
    this.asksForGateways = false;
    const { list } = this.gateways;
    if (!list.some(({ callsign }) => callsign === gateway.callsign)) list.push(gateway);
  }
}
