import { type Callsign, callsignEquals } from '../../../core';
import { callText, PacsatAir, type PacsatSide, type StationFrame } from './pacsat-air';
import {
  decodeBroadcastFrame,
  decodeDirectoryFrame,
  decodeRequestFrame,
  MAX_BLOCK,
  PACSAT_BROADCAST,
  PID_PACSAT_BROADCAST,
  PID_PACSAT_DIRECTORY,
} from './pacsat-frames';
import { type IncomingSnapshot, PacsatReceiving, type ReceivedPacsatFile } from './pacsat-receiving';
import { type OutgoingSnapshot, PacsatSending, type SendRequest } from './pacsat-sending';
import type { PieceCell } from './piece-map';
import type { RadioCodec } from './radio-body';
import type { RadioTransfer } from './radio-transfer';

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
  /** Whether another of the operator's stations takes care of an offered file. Asked while this one doesn't know it. */
  readonly isElsewhere?: (id: string) => boolean;
  /** Whether an offered file has arrived in an earlier run: its sender, who doesn't know, is told. */
  readonly isReceived?: (id: string) => boolean;
}

export interface HeardStationFrame extends StationFrame {
  readonly source: Callsign;
}

const USUAL_BAUD = 1200;
const USUAL_BLOCK = 240;
const SMALLEST_BLOCK = 16;
const USUAL_CELLS = 240;

/**
 * Carries files between stations on one radio channel. It owns neither timer nor link: hand it every file frame heard,
 * run `tick` when `nextWakeAt` comes due and after every operation, and transmit what `tick` returns. All times are
 * milliseconds on the caller's clock. Callbacks run inside the operation that caused them; answer them after it.
 */
export class PacsatStation {
  private readonly myCall: Callsign;
  private readonly air: PacsatAir;
  private readonly sending: PacsatSending;
  private readonly receiving: PacsatReceiving;

  constructor(options: PacsatStationOptions) {
    const { myCall, baud = USUAL_BAUD, measure = true, blockSize = USUAL_BLOCK, onReceived = ignore } = options;
    this.myCall = myCall;
    this.air = new PacsatAir(baud, measure);
    const side: PacsatSide = {
      me: callText(myCall),
      air: this.air,
      blockSize: Math.min(Math.max(blockSize, SMALLEST_BLOCK), MAX_BLOCK),
      random: options.random ?? Math.random,
      codec: options.codec ?? null,
      onChange: options.onChange ?? ignore,
      onNote: options.onNote ?? ignore,
      isElsewhere: options.isElsewhere ?? (() => false),
      isReceived: options.isReceived ?? (() => false),
    };
    this.sending = new PacsatSending(side);
    this.receiving = new PacsatReceiving(side, onReceived);
  }

  /** Queues a file and returns its id; throws when the file is too large. */
  send(request: SendRequest): string {
    return this.sending.send(request);
  }

  pause(id: string): void {
    this.sending.pause(id);
  }

  resume(id: string, now: number): void {
    this.sending.resume(id, now);
  }

  cancel(id: string, now: number): void {
    this.air.clock = now;
    this.sending.cancel(id, now);
    this.receiving.cancel(id, now);
  }

  accept(id: string, now: number): void {
    this.air.clock = now;
    this.receiving.accept(id, now);
  }

  decline(id: string, now: number): void {
    this.air.clock = now;
    this.receiving.decline(id, now);
  }

  /** Removes a transfer, unless it is moving. */
  forget(id: string): void {
    this.sending.forget(id);
    this.receiving.forget(id);
  }

  receive({ source, destination, pid, info }: HeardStationFrame, now: number): void {
    this.air.clock = now;
    if (callsignEquals(source, this.myCall)) return;
    this.air.lastHeardAny = now;
    if (callsignEquals(destination, PACSAT_BROADCAST)) {
      this.air.noteHeard(source, info, now);
      if (pid === PID_PACSAT_DIRECTORY) {
        const header = decodeDirectoryFrame(info);
        if (header) this.receiving.onDirectory(source, header, now);
      } else if (pid === PID_PACSAT_BROADCAST) {
        const piece = decodeBroadcastFrame(info);
        if (!piece) return;
        this.sending.notePiece(source, now);
        this.receiving.onPiece(source, piece, now);
      }
    } else if (pid === PID_PACSAT_BROADCAST && callsignEquals(destination, this.myCall)) {
      const request = decodeRequestFrame(info);
      if (request) this.sending.onRequest(source, request, info, now);
    }
  }

  /** What to transmit now, in this order. */
  tick(now: number): StationFrame[] {
    this.air.clock = now;
    this.sending.tick(now);
    this.receiving.tick(now);
    return this.air.handOut(now);
  }

  /** To be told whether the radio took what the last tick gave out. */
  noteTaken(isTaken: boolean, now: number): void {
    if (!isTaken) {
      this.air.busyUntil = now;
      this.receiving.noteRefused();
    }
    this.sending.noteTaken(isTaken, now);
  }

  /** When to tick next: a time that has passed means at once, null that nothing is due. */
  nextWakeAt(): number | null {
    // Left behind by a tick that one of the callbacks broke off.
    if (this.air.hasPending) return 0;
    const times = [...this.sending.wakeTimes(), ...this.receiving.wakeTimes()];
    return times.length > 0 ? Math.min(...times) : null;
  }

  transfers(): RadioTransfer[] {
    return [...this.sending.views(), ...this.receiving.views()];
  }

  transfer(id: string): RadioTransfer | null {
    return this.sending.view(id) ?? this.receiving.view(id);
  }

  link(): { readonly bps: number; readonly measured: boolean } {
    const { bps, measured } = this.air.rate;
    return { bps, measured };
  }

  /** How far each stretch of the file is, in at most so many cells. */
  pieceMap(id: string, cells = USUAL_CELLS, now = this.air.clock): PieceCell[] {
    return this.sending.pieceMap(id, cells, now) ?? this.receiving.pieceMap(id, cells);
  }

  /** The files being sent that are worth keeping across a restart. */
  outgoingIds(): string[] {
    return this.sending.ids();
  }

  snapshotOutgoing(id: string): OutgoingSnapshot | null {
    return this.sending.snapshot(id);
  }

  /** Its id, or null when the snapshot is damaged. */
  restoreOutgoing(snapshot: OutgoingSnapshot, now: number): string | null {
    this.air.clock = now;
    return this.sending.restore(snapshot, now);
  }

  /** The part-received files that are worth keeping across a restart. */
  partialIds(): string[] {
    return this.receiving.ids();
  }

  snapshot(id: string): IncomingSnapshot | null {
    return this.receiving.snapshot(id);
  }

  /** Its id, or null when the snapshot is damaged. */
  restore(snapshot: IncomingSnapshot, now: number): string | null {
    this.air.clock = now;
    return this.receiving.restore(snapshot, now);
  }

  /** When something of an incoming file was last heard; null for an unknown one. */
  heardAt(id: string): number | null {
    return this.receiving.heardAt(id);
  }

  /** Forgets an incoming file, whatever its state, and answers what there is of it: another station goes on with it. */
  handOver(id: string): IncomingSnapshot | null {
    return this.receiving.handOver(id);
  }
}

function ignore(): void {}
