import { isRecord } from '../../../foundation/json';
import { loadState, stateFile } from '../../../foundation/state/state-file';
import { isFiniteNumber, numberOr, oneOf, textOr, textsOf } from '../../../foundation/state/stored-values';
import type { ByteSpan } from '../pacsat/pacsat-frames';
import type { IncomingSnapshot } from '../pacsat/pacsat-receiving';
import type { OutgoingSnapshot } from '../pacsat/pacsat-sending';
import type { OutgoingState } from '../pacsat/radio-transfer';

const STATE_FILE = 'radio-files.json';
/** The most sent files that are remembered. */
export const SENT_KEPT = 50;

/** What is known of files by radio beyond the moment. Each list has its newest entry first. */
export interface RadioFilesState {
  readonly received: readonly ReceivedRadioFile[];
  /** Callsigns whose files come in without a question. */
  readonly alwaysAccept: readonly string[];
  readonly partials: readonly KeptPartial[];
  readonly sent: readonly SentRadioFile[];
  /** The last measured speed of each channel in bit/s, by its id. */
  readonly links: Readonly<Record<string, number>>;
  readonly photoSize?: PhotoSize;
}

export type PhotoSize = 'small' | 'medium' | 'large' | 'original';

const EMPTY_RADIO_FILES_STATE: RadioFilesState = {
  received: [],
  alwaysAccept: [],
  partials: [],
  sent: [],
  links: {},
};

export interface ReceivedRadioFile {
  readonly id: string;
  /** As the sender gave it: it names nothing on this device. */
  readonly name: string;
  readonly mimeType: string;
  readonly size: number;
  readonly from: string;
  readonly toAll: boolean;
  readonly receivedAt: number;
  readonly channelId: string;
  readonly transferId: string;
}

export interface SentRadioFile {
  /** That of its transfer. */
  readonly id: string;
  readonly name: string;
  readonly mimeType: string;
  /** Before compression. */
  readonly size: number;
  /** Null for everyone. */
  readonly to: string | null;
  readonly sentAt: number;
  readonly channelId: string;
  /** Null while it may still change. */
  readonly outcome: SentOutcome | null;
  /** The stations that took it, and those that have all of it. */
  readonly accepted?: readonly string[];
  readonly confirmed?: readonly string[];
}

export type SentOutcome = Extract<OutgoingState, 'done' | 'declined' | 'no-answer' | 'cancelled'>;

/** A transfer that goes on after a restart. Its bytes lie in a file of their own. */
export type KeptPartial = OnChannel<Omit<OutgoingSnapshot, 'file'>> | OnChannel<Omit<IncomingSnapshot, 'data'>>;

type OnChannel<Snapshot> = Snapshot & { readonly channelId: string };

/** A file that can't be read is put aside, and the station begins anew. */
export function readRadioFilesState(file = STATE_FILE): RadioFilesState {
  return loadState(file, parseState) ?? EMPTY_RADIO_FILES_STATE;
}

/** Throws when it can't be written; the old state then stands as it was. */
export function writeRadioFilesState(state: RadioFilesState, file = STATE_FILE): void {
  stateFile(file).write(JSON.stringify(state));
}

function parseState(stored: unknown): RadioFilesState | null {
  if (!isRecord(stored)) return null;
  const photoSize = oneOf(stored.photoSize, ['small', 'medium', 'large', 'original'], null);
  return {
    received: entriesOf(stored.received, parseReceived),
    alwaysAccept: textsOf(stored.alwaysAccept),
    partials: entriesOf(stored.partials, parsePartial),
    sent: entriesOf(stored.sent, parseSent),
    links: isRecord(stored.links) ? numbersOf(stored.links) : {},
    ...(photoSize && { photoSize }),
  };
}

/** Without those that nothing could be done with. */
function entriesOf<Entry>(list: unknown, parse: (id: string, entry: Record<string, unknown>) => Entry): Entry[] {
  const entries: readonly unknown[] = Array.isArray(list) ? list : [];
  return entries.flatMap((entry) => (isRecord(entry) && typeof entry.id === 'string' ? [parse(entry.id, entry)] : []));
}

function parseReceived(id: string, entry: Record<string, unknown>): ReceivedRadioFile {
  return {
    ...parseFile(id, entry),
    from: textOr(entry.from, ''),
    toAll: entry.toAll === true,
    receivedAt: numberOr(entry.receivedAt, 0),
    transferId: textOr(entry.transferId, ''),
  };
}

function parseSent(id: string, entry: Record<string, unknown>): SentRadioFile {
  return {
    ...parseFile(id, entry),
    to: typeof entry.to === 'string' ? entry.to : null,
    sentAt: numberOr(entry.sentAt, 0),
    outcome: oneOf(entry.outcome, ['done', 'declined', 'no-answer', 'cancelled'], null),
    ...(Array.isArray(entry.accepted) && { accepted: textsOf(entry.accepted) }),
    ...(Array.isArray(entry.confirmed) && { confirmed: textsOf(entry.confirmed) }),
  };
}

function parseFile(id: string, entry: Record<string, unknown>) {
  return {
    id,
    name: textOr(entry.name, ''),
    mimeType: textOr(entry.mimeType, ''),
    size: numberOr(entry.size, 0),
    channelId: textOr(entry.channelId, ''),
  };
}

function parsePartial(id: string, entry: Record<string, unknown>): KeptPartial {
  const common = { id, channelId: textOr(entry.channelId, ''), fileId: numberOr(entry.fileId, 0) };
  if (entry.kind !== 'out') {
    return {
      ...common,
      from: textOr(entry.from, ''),
      have: spansOf(entry.have),
      offeredAt: numberOr(entry.offeredAt, 0),
      acceptedAt: numberOr(entry.acceptedAt, null),
    };
  }
  return {
    ...common,
    kind: 'out',
    to: textOr(entry.to, 'ALL'),
    toSend: spansOf(entry.toSend),
    sentEver: spansOf(entry.sentEver),
    accepted: textsOf(entry.accepted),
    completed: textsOf(entry.completed),
    createdAt: numberOr(entry.createdAt, 0),
    started: entry.started === true,
  };
}

function spansOf(list: unknown): ByteSpan[] {
  const isSpan = (span: unknown): span is ByteSpan =>
    isRecord(span) && isFiniteNumber(span.offset) && isFiniteNumber(span.length);
  return Array.isArray(list) ? list.filter(isSpan) : [];
}

function numbersOf(record: Record<string, unknown>): Record<string, number> {
  return Object.fromEntries(
    Object.entries(record).filter((entry): entry is [string, number] => isFiniteNumber(entry[1])),
  );
}
