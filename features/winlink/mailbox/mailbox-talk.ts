import { type BotReply, readDate, readEntryText, readMail } from '../bot-replies';
import type { InboxEntry, MailRead, WinlinkState } from '../winlink-state';
import { isFullMessage, isSameWrapped, joinWrapped, withoutBlanks } from '../wrapped-lines';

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

/** Puts the list of the mailbox and the mails that were read together, of which each may take several messages. */
export class MailboxTalk {
  /** The mails that were asked for and haven't come yet, by their numbers. */
  private asked: readonly number[] = [];
  private asksForList = false;
  /** What a line goes on with that isn't one of the bot's own sentences. */
  private continues: OpenEntry | 'read' | null = null;
  private listing: Listing | null = null;
  private readonly reads: OpenRead[] = [];

  /** The station has sent a command. */
  said(text: string): void {
    const [, number] = /^R\s*([0-9])$/i.exec(text) ?? [];
    if (number !== undefined) this.asked = [...this.asked, Number(number)];
    if (/^L$/i.test(text)) this.asksForList = true;
    // The saved names and the help come as plain text, like a mail.
    if (/^(?:AL|\?)$/i.test(text)) this.asked = [];
    if (/^AL$/i.test(text)) this.continues = null;
  }

  /** The bot speaks of something else. */
  interrupted(): void {
    this.continues = null;
    this.asked = [];
  }

  foundEmpty(at: number): void {
    this.listing = { at, entries: [] };
  }

  /** A line of the list. Answers false for a copy of one that is known. */
  listed({ number, date, text }: Extract<BotReply, { readonly kind: 'entry' }>, lastLine: string, at: number): boolean {
    const known = this.listing?.entries.find((entry) => entry.number === number);
    // Lines come twice and overtake each other, so the first one of a new list may be any.
    const isCopy = !this.asksForList && known?.date === date && known.text.startsWith(text.trim());
    const entry = isCopy ? known : { number, date, text, lastLine, deleted: false };
    this.continues = isWhole({ text }) ? null : entry;
    if (isCopy) return false;
    if (!this.listing || this.asksForList || known) this.listing = { at, entries: [] };
    this.asksForList = false;
    this.listing.entries.push(entry);
    return true;
  }

  deleted(number: number): void {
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

  /** Whether a line with a label belongs to a mail or to the list, where it answers no command. */
  expects(line: string, isAnswer: boolean): boolean {
    return readMail(line) !== null || this.asked.length > 0 || (this.continues !== null && !isAnswer);
  }

  /** Takes a line of a mail or of the list. Answers false for something that the bot has never said before. */
  goOn(text: string, at: number, id: string): boolean {
    const line = text.trim();
    const { continues, listing, asked } = this;
    const isMail = readMail(line) !== null;
    const next = asked.find((number) => this.isBeginning(line, number));
    if (continues && continues !== 'read' && !isMail && next === undefined) {
      this.goOnWithEntry(continues, text);
      return true;
    }
    const open = continues === 'read' ? this.reads.at(-1) : undefined;
    if (open && this.goOnWithMail(open, text, at, next)) return true;
    const number = next ?? asked.at(-1) ?? null;
    if (number === null && !isMail) return false;
    this.reads.push({ id, number, at, listing, text, lastLine: text, lastAt: at, deleted: false });
    this.asked = asked.filter((one, place) => one !== number || place !== asked.indexOf(one));
    this.continues = 'read';
    return true;
  }

  inbox(): WinlinkState['inbox'] {
    const { listing } = this;
    // They may have overtaken each other on their way.
    return listing && { at: listing.at, entries: listing.entries.map(finishEntry).sort((a, b) => a.number - b.number) };
  }

  /** Those that were read, the newest first. */
  mails(): readonly MailRead[] {
    return newestOfEach(this.reads.map(finishRead).reverse());
  }

  private goOnWithEntry(entry: OpenEntry, text: string): void {
    // What a copy goes on with is known as well.
    if (!isWhole(entry)) {
      entry.text = joinWrapped(entry.text, entry.lastLine, text);
      entry.lastLine = text;
    }
    if (isWhole(entry)) this.continues = null;
  }

  /** Answers false when the line is the beginning of another mail, by its words or by the `next` one that was asked for. */
  private goOnWithMail(mail: OpenRead, text: string, at: number, next: number | undefined): boolean {
    const line = text.trim();
    const isMail = readMail(line) !== null;
    const hasSender = readMail(mail.text) !== null;
    // Its subject, or its sender, was too long for one message.
    const isBegun = !hasSender && this.isBeginning(mail.text, mail.number);
    if (next === undefined && (isBegun || !isMail)) {
      mail.text = joinWrapped(mail.text, mail.lastLine, text);
      mail.lastLine = text;
      mail.lastAt = at;
      return true;
    }
    // Its end was heard before its beginning.
    if (!hasSender && isMail && next !== mail.number && this.isBeginning(line, mail.number)) {
      mail.text = joinWrapped(line, text, mail.text);
      mail.lastAt = at;
      return true;
    }
    return false;
  }

  /** Whether the mail with that number begins like this, as the list has it. */
  private isBeginning(text: string, number: number | null): boolean {
    const entry = this.listing?.entries.find((one) => one.number === number);
    if (!entry) return false;
    const beginning = `${withoutBlanks(readEntryText(entry.text).subject)}${isWhole(entry) ? 'Fm:' : ''}`;
    const begun = withoutBlanks(text);
    return beginning.startsWith(begun) || begun.startsWith(beginning);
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
