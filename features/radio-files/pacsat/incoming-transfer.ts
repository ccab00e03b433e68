import type { Callsign } from '../../../core';
import { bytesPerSecond, callText, type PacsatAir } from './pacsat-air';
import { DESTINATION_ALL, mimeTypeOf, type PacsatFileInfo } from './pacsat-header';
import type { PieceCell } from './piece-map';
import type { IncomingRadioTransfer, IncomingState } from './radio-transfer';
import { RangeSet } from './received-ranges';

/** A file that another station offers or sends. */
export interface IncomingTransfer {
  readonly id: string;
  readonly from: Callsign;
  readonly fileId: number;
  /** Null until the header is whole. */
  info: PacsatFileInfo | null;
  headerBytes: Uint8Array;
  readonly headerHave: RangeSet;
  /** Room for the whole file, header included; null while there is nothing to keep in it. */
  data: Uint8Array | null;
  readonly have: RangeSet;
  /** The end of the furthest byte that arrived. */
  highest: number;
  /** "unannounced" until the header is whole. */
  state: IncomingState | 'unannounced';
  offeredAt: number;
  /** When the header was last heard to its end. */
  offerHeardAt: number;
  /** When something of the file was last heard, or done about it. */
  lastFrameAt: number;
  /** When the next report to the sender is due, and whether it answers a header just heard. */
  report: { readonly at: number; readonly prompt: boolean } | null;
  askedAt: number;
  /** Requests to start since the last piece. */
  nudges: number;
  acceptedAt: number | null;
  finishedAt: number | null;
  problem: string | null;
  resumed: boolean;
  doneRepeatsLeft: number;
  restarts: number;
  /** It isn't shown: the operator has removed it after a no, or an earlier run has received it. */
  isHidden: boolean;
}

/** A transfer with its header known. */
export type AnnouncedTransfer = IncomingTransfer & { info: PacsatFileInfo };
/** A transfer on its way here: accepted, and neither whole nor given up. */
export type PartialTransfer = AnnouncedTransfer & { data: Uint8Array };

export function newIncoming(id: string, from: Callsign, fileId: number, now: number): IncomingTransfer {
  return {
    id,
    from,
    fileId,
    info: null,
    headerBytes: new Uint8Array(),
    headerHave: new RangeSet(),
    data: null,
    have: new RangeSet(),
    highest: 0,
    state: 'unannounced',
    offeredAt: now,
    offerHeardAt: now,
    lastFrameAt: now,
    report: null,
    askedAt: now,
    nudges: 0,
    acceptedAt: null,
    finishedAt: null,
    problem: null,
    resumed: false,
    doneRepeatsLeft: 0,
    restarts: 0,
    isHidden: false,
  };
}

export function isAnnounced(transfer: IncomingTransfer): transfer is AnnouncedTransfer {
  return transfer.info !== null;
}

export function isPartial(transfer: IncomingTransfer): transfer is PartialTransfer {
  return isAnnounced(transfer) && transfer.data !== null && isAccepted(transfer);
}

export function isAccepted(transfer: IncomingTransfer): boolean {
  return transfer.state === 'receiving' || transfer.state === 'stalled';
}

/** Whether it waits for the operator, or for the rest of its header. */
export function isWaiting(transfer: IncomingTransfer): boolean {
  return transfer.state === 'unannounced' || transfer.state === 'offered';
}

export function destinationOf(info: PacsatFileInfo): string {
  return (info.destination ?? '').toUpperCase();
}

export function isForEveryone(info: PacsatFileInfo): boolean {
  return destinationOf(info) === DESTINATION_ALL;
}

export function hasWholeFile({ info, have }: AnnouncedTransfer): boolean {
  return have.covers(0, info.fileSize);
}

/** Null while nothing is known that could be shown. */
export function viewIncoming(transfer: IncomingTransfer, air: PacsatAir): IncomingRadioTransfer | null {
  const { id, from, fileId, info, state, have, finishedAt } = transfer;
  if (!info || state === 'unannounced' || transfer.isHidden) return null;
  return {
    direction: 'in',
    id,
    from: callText(from),
    fileId,
    name: info.name,
    mimeType: mimeTypeOf(info),
    size: info.originalSize,
    totalBytes: info.fileSize,
    compressed: info.gzip,
    toAll: isForEveryone(info),
    state,
    receivedBytes: state === 'done' ? info.fileSize : have.size,
    offeredAt: transfer.offeredAt,
    finishedAt,
    problem: transfer.problem,
    linkBps: Math.round(air.rate.bps),
    linkMeasured: air.rate.measured,
    bytesPerSecond: bytesPerSecond(have.size, transfer.acceptedAt, finishedAt ?? air.clock),
    resumed: transfer.resumed,
    offerHeardAt: transfer.offerHeardAt,
    restarts: transfer.restarts,
  };
}

export function incomingCells({
  state,
  have,
  highest,
}: IncomingTransfer): (offset: number, length: number) => PieceCell {
  return (offset, length) => {
    if (state === 'done' || have.covers(offset, length)) return 'have';
    const passed = Math.min(length, highest - offset);
    if (passed > 0 && !have.covers(offset, passed)) return 'missing';
    return have.touches(offset, length) ? 'have' : 'waiting';
  };
}
