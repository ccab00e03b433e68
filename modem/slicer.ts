import { BitClock } from './bit-clock';
import { isIntact } from './frame-check';
import { FlagSplitter, unstuffed } from './hdlc';

export interface HeardFrame {
  /** With its check sequence. */
  readonly bytes: Uint8Array;
  readonly isIntact: boolean;
  /** Counted in bits. */
  readonly length: number;
}

/** Decides between the tones with a bias of its own towards one of them, and reads frames from that. */
export class Slicer {
  private readonly clock: BitClock;
  private readonly splitter = new FlagSplitter();
  private wasMark = false;

  constructor(bitsPerSample: number) {
    this.clock = new BitClock(bitsPerSample);
  }

  get hearsSignal(): boolean {
    return this.clock.isLocked;
  }

  push(level: number): HeardFrame | null {
    const middle = this.clock.push(level);
    if (middle === null) return null;
    const isMark = middle > 0;
    const length = this.splitter.push(isMark === this.wasMark ? 1 : 0);
    this.wasMark = isMark;
    if (length === 0) return null;
    const bytes = unstuffed(this.splitter.bits, length);
    return bytes && { bytes, isIntact: isIntact(bytes), length };
  }
}
