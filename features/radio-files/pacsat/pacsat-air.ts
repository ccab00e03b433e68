import { type Callsign, formatCallsign } from '../../../core';
import { frameBits, LinkRate } from './link-rate';
import { MAX_UI_INFO } from './pacsat-frames';
import { PACSAT_TIMING } from './pacsat-timing';
import type { RadioCodec } from './radio-body';
import type { RadioTransfer } from './radio-transfer';

/** A frame to transmit, with the station's own callsign as source and without digipeaters. */
export interface StationFrame {
  readonly destination: Callsign;
  readonly pid: number;
  readonly info: Uint8Array;
}

/** What the sending and the receiving side of a station work with. */
export interface PacsatSide {
  /** The station's own callsign. */
  readonly me: string;
  readonly air: PacsatAir;
  readonly blockSize: number;
  readonly random: () => number;
  readonly codec: RadioCodec | null;
  readonly onChange: (transfer: RadioTransfer) => void;
  readonly onNote: (text: string) => void;
  readonly isElsewhere: (id: string) => boolean;
  readonly isReceived: (id: string) => boolean;
}

/** Before this time has passed, a speed says nothing. */
const SPEED_AFTER_MS = 10_000;
/** How much longer than the longest frame the channel has to be quiet before it counts as free. */
const QUIET_MARGIN = 1.6;

/** The radio channel as a station knows it: how fast it is, who has talked last, and what the station is about to send. */
export class PacsatAir {
  /** The latest time that the station was told. */
  clock = 0;
  /** When the last frame of another station was heard. */
  lastHeardAny = Number.NEGATIVE_INFINITY;
  /** When the station's own frames will have left the air. */
  busyUntil = 0;
  readonly rate: LinkRate;
  private readonly measure: boolean;
  private pending: StationFrame[] = [];

  constructor(baud: number, measure: boolean) {
    this.rate = new LinkRate(baud, PACSAT_TIMING);
    this.measure = measure;
  }

  get hasPending(): boolean {
    return this.pending.length > 0;
  }

  /** Adds a frame to those that go out next, and tells its air time. */
  put(frame: StationFrame): number {
    this.pending.push(frame);
    return this.airMs(frame);
  }

  handOut(now: number): StationFrame[] {
    const frames = this.pending;
    this.pending = [];
    if (frames.length > 0) {
      const airMs = frames.reduce((sum, frame) => sum + this.airMs(frame), 0);
      this.busyUntil = this.freeAt(now) + PACSAT_TIMING.txDelayMs + airMs;
    }
    return frames;
  }

  /** When the station can begin its next transmission. */
  freeAt(now: number): number {
    return Math.max(now, this.busyUntil);
  }

  /** Whether another station was heard within this span. */
  channelBusy(now: number, span: number): boolean {
    return now < this.lastHeardAny + span;
  }

  /** After so much silence nobody is in the middle of a transmission. */
  quietFor(): number {
    const longestFrame = (frameBits(MAX_UI_INFO + 2) * 1000) / this.rate.bps;
    return Math.max(PACSAT_TIMING.quietMs, Math.ceil(longestFrame * QUIET_MARGIN));
  }

  noteHeard(source: Callsign, info: Uint8Array, now: number): void {
    if (this.measure) this.rate.noteHeard(formatCallsign(source), info.length, now);
  }

  /** The station sends frames of this air time, from this time on. */
  timeBurst(start: number, airMs: number): void {
    if (this.measure) this.rate.noteBurst(start + PACSAT_TIMING.txDelayMs, (airMs / 1000) * this.rate.bps);
  }

  /** A receiver reported; null when it wasn't in answer to what the station has sent. */
  timeAnswer(info: Uint8Array, now: number, replyDelayMs: number | null): void {
    if (!this.measure) return;
    if (replyDelayMs === null) this.rate.forgetBursts();
    else this.rate.noteAnswer(info.length, now, replyDelayMs);
  }

  private airMs(frame: StationFrame): number {
    return Math.ceil((frameBits(frame.info.length) / this.rate.bps) * 1000);
  }
}

/** A callsign as it stands in headers, in ids and in what people read. */
export function callText(callsign: Callsign): string {
  return formatCallsign(callsign).toUpperCase();
}

export function bytesPerSecond(bytes: number, from: number | null, until: number): number | null {
  return from === null || until - from < SPEED_AFTER_MS ? null : bytes / ((until - from) / 1000);
}
