import type { Callsign } from '../../core';
import type { ByteSpan } from './pacsat-frames';
import type { PacsatFileInfo } from './pacsat-header';
import type { RadioCodec } from './radio-body';
import type { RadioTransfer, TransferTarget } from './radio-transfer';

export interface PacsatStationOptions {
  readonly myCall: Callsign;
  /** The link's speed in bit/s until it has been measured. */
  readonly baud?: number;
  /** Whether to measure the link's speed. */
  readonly measure?: boolean;
  /** The most file bytes in one frame. */
  readonly blockSize?: number;
  /** Uniform in [0, 1). */
  readonly random?: () => number;
  readonly codec?: RadioCodec | null;
  readonly onChange?: (transfer: RadioTransfer) => void;
  readonly onReceived?: (file: ReceivedPacsatFile) => void;
  readonly onNote?: (text: string) => void;
}

/** What a tick hands out for transmission, without digipeaters and with the station's own callsign as source. */
export interface StationFrame {
  readonly destination: Callsign;
  readonly pid: number;
  readonly info: Uint8Array;
}

export interface HeardStationFrame extends StationFrame {
  readonly source: Callsign;
}

export interface SendRequest {
  readonly body: Uint8Array;
  readonly name: string;
  readonly mimeType: string;
  readonly target: TransferTarget;
  readonly now: number;
  /** False sends the body as it is. */
  readonly compress?: boolean;
}

export interface ReceivedPacsatFile {
  /** The transfer's id. */
  readonly id: string;
  readonly from: string;
  readonly name: string;
  readonly mimeType: string;
  readonly body: Uint8Array;
  readonly toAll: boolean;
  readonly info: PacsatFileInfo;
}

/** A file being sent, as kept across a restart. */
export interface OutgoingSnapshot {
  readonly kind: 'out';
  readonly id: string;
  readonly fileId: number;
  readonly file: Uint8Array;
  /** "ALL" or a callsign. */
  readonly to: string;
  readonly toSend: readonly ByteSpan[];
  readonly sentEver: readonly ByteSpan[];
  readonly accepted: readonly string[];
  readonly completed: readonly string[];
  readonly createdAt: number;
  /** Some station had asked for it. */
  readonly started: boolean;
}

/** A part-received file, as kept across a restart. */
export interface IncomingSnapshot {
  readonly id: string;
  readonly from: string;
  readonly fileId: number;
  /** The whole file; what has not arrived yet is undefined. */
  readonly data: Uint8Array;
  readonly have: readonly ByteSpan[];
  readonly offeredAt: number;
  readonly acceptedAt: number | null;
}

export type PieceCell = 'sent' | 'sending' | 'again' | 'have' | 'missing' | 'waiting';

/**
 * Carries files between stations on one radio channel. It owns neither timer nor link: hand it every file frame heard,
 * run `tick` when `nextWakeAt` comes due and after every operation, and transmit what `tick` returns. All times are
 * milliseconds on the caller's clock. Callbacks run inside the operation that caused them.
 */
export class PacsatStation {
  constructor(_options: PacsatStationOptions) {}

  /** Queues a file and returns its id; throws when the file is too large. */
  send(_request: SendRequest): string {
    throw new Error('not built yet');
  }

  pause(_id: string): void {}

  resume(_id: string, _now: number): void {}

  cancel(_id: string, _now: number): void {}

  accept(_id: string, _now: number): void {}

  decline(_id: string, _now: number): void {}

  forget(_id: string): void {}

  receive(_frame: HeardStationFrame, _now: number): void {}

  tick(_now: number): StationFrame[] {
    return [];
  }

  /** When to tick next: a time that has passed means at once, null that nothing is due. */
  nextWakeAt(): number | null {
    return null;
  }

  transfers(): RadioTransfer[] {
    return [];
  }

  transfer(_id: string): RadioTransfer | null {
    return null;
  }

  link(): { readonly bps: number; readonly measured: boolean } {
    return { bps: 0, measured: false };
  }

  /** How far each stretch of the file is, in at most so many cells. */
  pieceMap(_id: string, _cells?: number, _now?: number): PieceCell[] {
    return [];
  }

  /** The files being sent that are worth keeping across a restart. */
  outgoingIds(): string[] {
    return [];
  }

  snapshotOutgoing(_id: string): OutgoingSnapshot | null {
    return null;
  }

  restoreOutgoing(_snapshot: OutgoingSnapshot, _now: number): string | null {
    return null;
  }

  /** The part-received files that are worth keeping across a restart. */
  partialIds(): string[] {
    return [];
  }

  snapshot(_id: string): IncomingSnapshot | null {
    return null;
  }

  restore(_snapshot: IncomingSnapshot, _now: number): string | null {
    return null;
  }
}
