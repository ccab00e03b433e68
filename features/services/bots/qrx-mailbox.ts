import type { Message } from '../../../storage';

// What the QRX service holds for the station, read from the fixed sentences that it answers with.

export interface QrxState {
  /** Unknown until an answer tells. */
  readonly registration: 'unknown' | 'registered' | 'unregistered';
  /** The sentence that told. */
  readonly registrationLine: string | null;
  /** Null while QRX has said nothing about it. */
  readonly waiting: QrxWaiting | null;
  /** The last time that QRX sent the held messages again. */
  readonly lastRelay: { readonly count: number; readonly at: number } | null;
  /** Messages that were read at the service one at a time, oldest first. */
  readonly reads: readonly QrxRead[];
  /** The one of them that the service's own commands are about. */
  readonly currentRead: QrxRead | null;
  /** QRX was sent a command that takes it to another one, and hasn't said where it is now. */
  readonly isMoving: boolean;
  /** Messages of ours that wait for other stations there, newest first. */
  readonly caught: readonly QrxCaughtNote[];
  readonly inboxFullAt: number | null;
  /** QRX won't go on to the next message until the last one is acknowledged. */
  readonly readBlocked: boolean;
}

export interface QrxWaiting {
  readonly count: number;
  readonly stations: number | null;
  readonly latestFrom: string | null;
  readonly at: number;
  readonly line: string;
}

export interface QrxRead {
  readonly id: string;
  readonly position: number;
  readonly total: number;
  readonly sender: string;
  readonly recipient: string;
  readonly sentAt: number;
  readonly sentAtRaw: string;
  /** Follows in a message of its own. */
  readonly body: string | null;
  readonly receivedAt: number;
}

interface QrxCaughtNote {
  readonly id: string;
  readonly callsign: string;
  readonly at: number;
  readonly line: string;
}

export interface QrxNotice {
  readonly count: number;
  readonly from: string | null;
}

/** Between two times that the station fetches by itself: QRX reminds after every beacon. */
export const AUTO_PULL_COOLDOWN_MS = 900_000;

const NOTHING_SAID: QrxState = {
  registration: 'unknown',
  registrationLine: null,
  waiting: null,
  lastRelay: null,
  reads: [],
  currentRead: null,
  isMoving: false,
  caught: [],
  inboxFullAt: null,
  readBlocked: false,
};

export function deriveQrxState(messages: readonly Message[]): QrxState {
  const talk = messages.toSorted((a, b) => a.createdAt - b.createdAt);
  const state = talk.filter(({ direction }) => direction === 'in').reduce(hear, NOTHING_SAID);
  return { ...state, isMoving: isMoving(talk) };
}

/** Whoever deletes while QRX moves on deletes what they have not read. */
function isMoving(talk: readonly Message[]): boolean {
  const told = talk.findLastIndex(({ direction, text }) => direction === 'in' && TELLS_PLACE.test(text.trim()));
  return talk.slice(told + 1).some(({ direction, text }) => direction === 'out' && MOVES.test(text.trim()));
}

/** The messages that QRX says, unasked, are waiting; null for any other text. */
export function parseQrxNotice(text: string): QrxNotice | null {
  const line = text.trim();
  const [, reminded = '0'] = REMINDER.exec(line) ?? [];
  const [, from, waiting = reminded] = NEW_MESSAGE.exec(line) ?? [];
  const count = Number(waiting);
  return count > 0 ? { count, from: from?.toUpperCase() ?? null } : null;
}

const RELAY_NEWS_MS = 300_000;

/** The last relay, while the screen still has reason to tell: what QRX says right after it is that nothing waits. */
export function recentRelay({ waiting, lastRelay }: QrxState): QrxState['lastRelay'] {
  if (!lastRelay || lastRelay.count === 0) return null;
  if (!waiting) return lastRelay;
  const since = waiting.at - lastRelay.at;
  return waiting.count === 0 && since >= 0 && since < RELAY_NEWS_MS ? lastRelay : null;
}

interface QrxPull {
  readonly enabled: boolean;
  readonly text: string;
  readonly lastPullAt: number | null;
  readonly now: number;
}

/** Whether the station now has QRX send what it holds, without being told to. */
export function shouldAutoPull({ enabled, text, lastPullAt, now }: QrxPull): boolean {
  if (!enabled || parseQrxNotice(text) === null) return false;
  return lastPullAt === null || now - lastPullAt >= AUTO_PULL_COOLDOWN_MS;
}

interface Said {
  readonly message: Message;
  readonly line: string;
  /** What stands in the places of the sentence that change. */
  readonly words: readonly string[];
  readonly state: QrxState;
}

type Sentence = readonly [form: RegExp, tells: (said: Said) => Partial<QrxState>];

const REMINDER = /^QRX: (\d+) msgs? from (\d+) stns?\. Send I$/;
const NEW_MESSAGE = /^New msg from ([A-Za-z0-9-]{1,9})\. (\d+) waiting\. Send R or RLY$/;
const HEADER =
  /^Msg (\d+)\/(\d+) from ([A-Za-z0-9-]{1,9}) to ([A-Za-z0-9-]{1,9}) (\d{4}-\d\d-\d\d \d\d:\d\d) msg to follow$/;

const TELLS_PLACE = /^Msg \d+(?:\/| body not ACKed)/;
const MOVES = /^(?:R|READ|N|NEXT|D|DEL|RLY)$/i;

/** Only said to a station that has a mailbox. */
const FROM_THE_MAILBOX: readonly Sentence[] = [
  [REMINDER, (said) => waitingBy(said)],
  [/^(\d+) msgs? from (\d+) stns?\. Newest first\. Send R$/, (said) => waitingBy(said)],
  [NEW_MESSAGE, (said) => waiting(said, said.words[1], { latestFrom: said.words[0]?.toUpperCase() })],
  [/^(?:No msgs waiting|All msgs cleared|No msgs to relay)\.$/, isEmpty],
  [HEADER, readHeader],
  [/^Msg \d+ body not ACKed\. Send N to skip or wait\.$/, () => ({ readBlocked: true })],
  [/^Deleted\. (\d+) msgs? left\.$/, (said) => ({ ...waiting(said, said.words[0]), currentRead: null })],
  [/^Relayed (\d+) msgs?\.$/, hasRelayed],
  [/^No msg to relay\. Send R first\.$/, () => ({})],
  [/^No more msgs\. Send I to replay\.$/, () => ({ readBlocked: false, currentRead: null })],
  [/^QRX: inbox full\. Oldest msgs will be dropped\.$/, ({ message }) => ({ inboxFullAt: message.createdAt })],
];

const SENTENCES: readonly Sentence[] = [
  ...FROM_THE_MAILBOX.map(
    ([form, tells]): Sentence => [form, (said) => ({ ...isRegistered(said.state), ...tells(said) })],
  ),
  [
    /^Registered [A-Z0-9]{1,9}\. Msgs will be held\.$/,
    ({ line }) => ({ registration: 'registered', registrationLine: line }),
  ],
  [/^Unregistered [A-Z0-9]{1,9}\. Data deleted\.$/, (said) => ({ ...isUnregistered(said), readBlocked: false })],
  [/^QRX holds missed msgs\. Send REG to start\.$/, isUnregistered],
  [/^QRX: msg to ([A-Za-z0-9-]{1,9}) stored\. Will deliver on beacon\.$/, hasCaught],
  [/^([A-Za-z0-9-]{1,9}) is .+\. Msg stored\.$/, hasCaught],
  // The list of its commands.
  [/^I R N D CLR /, () => ({})],
];

function hear(state: QrxState, message: Message): QrxState {
  const line = message.text.trim();
  for (const [form, tells] of SENTENCES) {
    const match = form.exec(line);
    if (match) return { ...state, ...tells({ message, line, words: match.slice(1), state }) };
  }
  return { ...state, ...readBody(state, message) };
}

function isRegistered({ registration, registrationLine }: QrxState): Partial<QrxState> {
  return { registration: 'registered', registrationLine: registration === 'registered' ? registrationLine : null };
}

function isUnregistered({ line }: Said): Partial<QrxState> {
  return { registration: 'unregistered', registrationLine: line, waiting: null, currentRead: null };
}

function waiting(
  { message, line }: Said,
  count: string | undefined,
  { stations = null, latestFrom = null }: Partial<Pick<QrxWaiting, 'stations' | 'latestFrom'>> = {},
): Partial<QrxState> {
  return { waiting: { count: Number(count), stations, latestFrom, at: message.createdAt, line } };
}

function waitingBy(said: Said): Partial<QrxState> {
  const [count, stations] = said.words;
  return waiting(said, count, { stations: Number(stations) });
}

function isEmpty(said: Said): Partial<QrxState> {
  return { ...waiting(said, '0'), readBlocked: false, inboxFullAt: null, currentRead: null };
}

function hasRelayed({ message, words: [count] }: Said): Partial<QrxState> {
  const lastRelay = { count: Number(count), at: message.createdAt };
  return { lastRelay, waiting: null, readBlocked: false, currentRead: null };
}

function hasCaught({ message: { id, createdAt }, line, words: [callsign = ''], state }: Said): Partial<QrxState> {
  return { caught: [{ id, callsign: callsign.toUpperCase(), at: createdAt, line }, ...state.caught] };
}

function readHeader({ message, words, state }: Said): Partial<QrxState> {
  const [position, total, sender = '', recipient = '', sentAtRaw = ''] = words;
  const read: QrxRead = {
    id: message.id,
    position: Number(position),
    total: Number(total),
    sender: sender.toUpperCase(),
    recipient: recipient.toUpperCase(),
    sentAt: parseHeaderTime(sentAtRaw),
    sentAtRaw,
    body: null,
    receivedAt: message.createdAt,
  };
  const last = state.reads.at(-1);
  const isRepeated = last?.sender === read.sender && last.sentAtRaw === sentAtRaw && last.position === read.position;
  return {
    readBlocked: false,
    reads: isRepeated ? state.reads : [...state.reads, read],
    currentRead: isRepeated ? last : read,
  };
}

function parseHeaderTime(text: string): number {
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0] = text.split(/\D/).map(Number);
  return Date.UTC(year, month - 1, day, hour, minute);
}

/** What is none of the sentences is the message that the last header has announced. */
function readBody({ reads, currentRead }: QrxState, { text }: Message): Partial<QrxState> {
  const last = reads.at(-1);
  if (!last || last.body !== null) return {};
  const read = { ...last, body: text };
  return { reads: [...reads.slice(0, -1), read], currentRead: currentRead === last ? read : currentRead };
}
