import { bytesPerSecond, callText, type PacsatAir } from './pacsat-air';
import { mimeTypeOf, type PacsatFileInfo } from './pacsat-header';
import type { PieceCell } from './piece-map';
import type {
  HoldReason,
  NoAnswerReason,
  OutgoingRadioTransfer,
  OutgoingState,
  TransferTarget,
} from './radio-transfer';
import { RangeSet } from './received-ranges';

/** A file that the station sends. Stations are known by the text of their callsign. */
export interface OutgoingTransfer {
  readonly id: string;
  readonly fileId: number;
  readonly name: string;
  readonly mimeType: string;
  /** Header and body. */
  readonly file: Uint8Array;
  readonly header: Uint8Array;
  /** Of the content, before compression. */
  readonly bodySize: number;
  readonly compressed: boolean;
  readonly fileType: number;
  readonly target: TransferTarget;
  readonly createdAt: number;

  state: OutgoingState;
  readonly toSend: RangeSet;
  readonly sentEver: RangeSet;
  /** Repeats included, since the operator last started it. */
  bytesSent: number;
  /** The pieces of the latest burst. */
  inFlight: RangeSet;
  /** When the latest transmission will have left the air. */
  inFlightUntil: number;

  /** Who asked for the file and has not said stop. */
  readonly accepted: Set<string>;
  /** Who has reported every byte. */
  readonly completed: Set<string>;
  readonly receiverHas: Map<string, RangeSet>;
  /** Who answered since the station began to listen. */
  readonly answered: Set<string>;

  /** Offers since `offerStartedAt`. */
  offersSent: number;
  offerStartedAt: number;
  /** When there is something to do next. */
  nextAt: number;
  /** Headers sent since the last piece to draw a last report. */
  probes: number;
  firstSentAt: number | null;

  /** Air time of pieces, as the next. */
  airSinceCheckIn: number;
  airSinceAnswer: number;
  /** A check-in went out and nobody has answered it yet. */
  checkInOpen: boolean;
  /** In a row. */
  checkInsUnanswered: number;
  /** Repeats of the latest one. */
  checkInRetries: number;
  /** Since the sending was last started. */
  checkedInOnce: boolean;
  listening: boolean;

  held: HoldReason | null;
  noAnswer: NoAnswerReason | null;
  finishedAt: number | null;
  /** Until when a late answer starts it again. */
  answerableUntil: number;
  /** Kept across a restart and not resumed since. */
  restored: boolean;
  /** Whose answers came too late, so that the log tells each only once. */
  readonly lateNoted: Set<string>;
}

type Given = Pick<OutgoingTransfer, 'id' | 'fileId' | 'file' | 'target' | 'createdAt'> &
  Partial<Pick<OutgoingTransfer, 'name' | 'mimeType'>>;

/** A transfer that begins to be offered. */
export function newOutgoing(given: Given, info: PacsatFileInfo, now: number): OutgoingTransfer {
  return {
    name: info.name,
    mimeType: mimeTypeOf(info),
    ...given,
    header: given.file.subarray(0, info.bodyOffset),
    bodySize: info.originalSize,
    compressed: info.gzip,
    fileType: info.fileType,
    state: 'offering',
    toSend: new RangeSet(),
    sentEver: new RangeSet(),
    bytesSent: 0,
    inFlight: new RangeSet(),
    inFlightUntil: 0,
    accepted: new Set(),
    completed: new Set(),
    receiverHas: new Map(),
    answered: new Set(),
    offersSent: 0,
    offerStartedAt: now,
    nextAt: now,
    probes: 0,
    firstSentAt: null,
    airSinceCheckIn: 0,
    airSinceAnswer: 0,
    checkInOpen: false,
    checkInsUnanswered: 0,
    checkInRetries: 0,
    checkedInOnce: false,
    listening: false,
    held: null,
    noAnswer: null,
    finishedAt: null,
    answerableUntil: 0,
    restored: false,
    lateNoted: new Set(),
  };
}

/** Whether it uses the air, or waits for it. */
export function isMoving(transfer: OutgoingTransfer): boolean {
  return transfer.state === 'offering' || transfer.state === 'sending';
}

/** Whether it has ended in a way that a late answer can undo. */
export function isFinished(transfer: OutgoingTransfer): boolean {
  return transfer.state === 'done' || transfer.state === 'declined' || transfer.state === 'no-answer';
}

export function everyoneHasIt({ target, accepted, completed }: OutgoingTransfer): boolean {
  if (target.kind === 'one') return completed.has(callText(target.to));
  return accepted.size > 0 && [...accepted].every((call) => completed.has(call));
}

export function viewOutgoing(transfer: OutgoingTransfer, air: PacsatAir): OutgoingRadioTransfer {
  const { id, fileId, name, mimeType, compressed, target, state, createdAt, finishedAt } = transfer;
  const totalBytes = transfer.file.length;
  const sentBytes = transfer.sentEver.size;
  const resendBytes = transfer.sentEver.overlap(transfer.toSend);
  const onceSent = sentBytes - resendBytes;
  return {
    direction: 'out',
    id,
    fileId,
    name,
    mimeType,
    size: transfer.bodySize,
    totalBytes,
    compressed,
    target,
    state,
    sentBytes,
    resendBytes,
    confirmedBytes: state === 'done' ? totalBytes : Math.max(confirmedBy(transfer).size, onceSent),
    accepted: [...transfer.accepted],
    completed: [...transfer.completed],
    createdAt,
    finishedAt,
    linkBps: Math.round(air.rate.bps),
    linkMeasured: air.rate.measured,
    bytesPerSecond: bytesPerSecond(onceSent, transfer.firstSentAt, finishedAt ?? air.clock),
    held: isMoving(transfer) ? transfer.held : null,
    noAnswer: state === 'no-answer' ? transfer.noAnswer : null,
    answerableUntil: transfer.answerableUntil,
    restored: transfer.restored,
  };
}

export function outgoingCells(transfer: OutgoingTransfer, now: number): (offset: number, length: number) => PieceCell {
  const { state, inFlight, sentEver } = transfer;
  const flying = state === 'sending' && now < transfer.inFlightUntil;
  const again = sentEver.intersect(transfer.toSend);
  const confirmed = confirmedBy(transfer);
  return (offset, length) => {
    if (state === 'done') return 'sent';
    if (flying && inFlight.touches(offset, length)) return 'sending';
    if (again.touches(offset, length)) return 'again';
    return confirmed.covers(offset, length) || sentEver.covers(offset, length) ? 'sent' : 'waiting';
  };
}

/** What every station that asked for the file is known to hold. */
function confirmedBy({ accepted, receiverHas }: OutgoingTransfer): RangeSet {
  const holdings = Array.from(accepted, (call) => receiverHas.get(call) ?? new RangeSet());
  return holdings.length === 0 ? new RangeSet() : holdings.reduce((common, has) => common.intersect(has));
}
