import type { Message } from '../../../storage';
import { emailPreview, emailText } from '../../threads/email-text';
import type { InboxEntry, MailRead, WinlinkState } from '../winlink-state';
import { isSameWrapped } from '../wrapped-lines';

/** A mail as the conversation with its sender keeps it. */
interface ReceivedMail {
  readonly id: string;
  readonly address: string;
  readonly text: string;
  readonly preview: string;
  readonly at: number;
  /** When its last line came. One that goes on after a pause is filed again. */
  readonly lastAt: number;
}

/** So long nothing more has to come before a mail counts as whole. */
const SETTLE_MS = 8000;
const NO_SENDERS: ReadonlySet<string> = new Set(['SERVICE', 'SYSTEM']);

/** A sender as one can write to them; null for Winlink itself. */
export function senderAddress(from: string | null): string | null {
  const address = senderName(from ?? '').trim();
  return address === '' || NO_SENDERS.has(address.toUpperCase()) ? null : address;
}

/** Winlink marks senders on the internet by this word. */
export function senderName(from: string): string {
  return from.replace(/^SMTP:/i, '');
}

/** The mail of a mailbox's line, if it was read. */
export function readForEntry(entry: InboxEntry, listedAt: number, reads: readonly MailRead[]): MailRead | null {
  if (entry.deleted) return null;
  const isIt = ({ subject, listAt, number, dateRaw }: MailRead) => {
    const isAbout = subject !== null && isSameWrapped(subject, entry.subject);
    return listAt === listedAt
      ? number === entry.number && (subject === null || isAbout)
      : isAbout && dateRaw === entry.atRaw;
  };
  return reads.find((read) => !read.deleted && isIt(read)) ?? null;
}

/** What was read and is no longer in the list. */
export function earlierReads(inbox: WinlinkState['inbox'], reads: readonly MailRead[]): readonly MailRead[] {
  const listed = new Set(inbox?.entries.map((entry) => readForEntry(entry, inbox.at, reads)));
  return reads.filter((read) => !read.deleted && !listed.has(read));
}

/** Mail that can go to the conversations with its senders, the oldest first: what is whole and came after that time. */
export function mailToFile(
  reads: readonly MailRead[],
  messages: readonly Message[],
  now: number,
  filedThrough: number,
): readonly ReceivedMail[] {
  return fileable(reads, filedThrough)
    .filter(({ read }) => hasSettled(read, messages, now))
    .map(({ read: { id, subject, body, at, lastAt }, address }) => ({
      id: `em:${id}`,
      address,
      text: emailText(subject ?? '', body),
      preview: emailPreview(subject ?? '', body),
      at,
      lastAt,
    }))
    .sort((one, other) => one.at - other.at);
}

/** When the next mail counts as whole if nothing more comes. */
export function nextSettleAt(
  reads: readonly MailRead[],
  messages: readonly Message[],
  now: number,
  filedThrough: number,
): number | null {
  const waiting = fileable(reads, filedThrough).filter(({ read }) => !hasSettled(read, messages, now));
  return waiting.length === 0 ? null : Math.min(...waiting.map(({ read }) => read.lastAt + SETTLE_MS));
}

function fileable(reads: readonly MailRead[], filedThrough: number) {
  return reads.flatMap((read) => {
    const address = senderAddress(read.from);
    return read.lastAt > filedThrough && read.subject !== null && address !== null ? [{ read, address }] : [];
  });
}

function hasSettled({ lastAt }: MailRead, messages: readonly Message[], now: number): boolean {
  return now - lastAt >= SETTLE_MS || messages.some(({ createdAt }) => createdAt > lastAt);
}
