import { timeOfDay } from '../time/timing';
import { type LazyLog, lazyLog, logStamp } from './persistent-log';

export type JournalKind = 'rx' | 'tx' | 'state' | 'error' | 'note';

/** The first frame of a kind that a link could not decode. */
export interface UndecodedReport {
  readonly error: string;
  /** The KISS type byte, or null on a text link. */
  readonly commandByte: number | null;
  readonly length: number;
  /** The first bytes. */
  readonly head: Uint8Array;
  /** No further report follows this one. */
  readonly last: boolean;
}

const LINK_JOURNAL_LINES = 2000;

const journals = new Map<string, LazyLog>();

/** Writes one line to a channel's journal. What arrives from the internet is not kept in its file. */
export function noteLink(channelId: string, kind: JournalKind, text: string, time = timeOfDay(), keep = true): void {
  journalOf(channelId).note(`${logStamp(time)} ${kind.padEnd(5)} ${text}`, keep);
}

export function noteUndecoded(channelId: string, report: UndecodedReport): void {
  noteLink(channelId, 'note', describeUndecoded(report));
}

export function describeUndecoded({ error, commandByte, length, head, last }: UndecodedReport): string {
  const what =
    commandByte === null
      ? `${length} bytes of text`
      : `KISS command byte 0x${hex(commandByte)} (port ${commandByte >> 4}, command ${commandByte & 15}), ${length} bytes after it`;
  const more = length > head.length ? ' …' : '';
  const bytes = length === 0 ? '(none)' : Array.from(head, hex).join(' ') + more;
  const tail = last
    ? 'frames like it, and any other kind, are counted, not logged'
    : 'frames like it are counted, not logged';
  return `dropped a frame that did not decode: ${error}; ${what}: ${bytes}; ${tail}`;
}

export function readLinkJournal(channelId: string): string[] {
  return journalOf(channelId).lines();
}

/** Forgets every journal in memory; their files stay. */
export function clearLinkJournals(): void {
  journals.clear();
}

/** The name of a channel's log file. */
export function linkLogName(channelId: string): string {
  return `link-${channelId.replace(/[^A-Za-z0-9_-]/g, '_')}`;
}

function journalOf(channelId: string): LazyLog {
  let journal = journals.get(channelId);
  if (!journal) {
    journal = lazyLog(linkLogName(channelId), LINK_JOURNAL_LINES);
    journals.set(channelId, journal);
  }
  return journal;
}

function hex(byte: number): string {
  return byte.toString(16).padStart(2, '0');
}
