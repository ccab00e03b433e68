import { BitClock } from './bit-clock';
import { isIntact } from './frame-check';
import { Fx25Reader } from './fx25';
import { FlagSplitter, unstuffed } from './hdlc';

export interface HeardFrame {
  /** With its check sequence. */
  readonly bytes: Uint8Array;
  readonly isIntact: boolean;
  /** It arrived damaged, and FX.25 has put it right. */
  readonly isCorrected: boolean;
  /** How many bits ago it began. */
  readonly age: number;
}

/** Decides between the tones with a bias of its own towards one of them, and reads frames from that. */
export class Slicer {
  private readonly clock: BitClock;
  private readonly splitter = new FlagSplitter();
  private readonly fx25 = new Fx25Reader();
  private wasMark = false;

  constructor(bitsPerSample: number) {
    this.clock = new BitClock(bitsPerSample);
  }

  get hearsSignal(): boolean {
    return this.clock.isLocked;
  }

  /** A frame that was damaged may still come out of the block around it. */
  get isInBlock(): boolean {
    return this.fx25.isInBlock;
  }

  push(level: number): HeardFrame | null {
    const middle = this.clock.push(level);
    if (middle === null) return null;
    const isMark = middle > 0;
    const bit = isMark === this.wasMark ? 1 : 0;
    this.wasMark = isMark;
    const length = this.splitter.push(bit);
    const block = this.fx25.push(bit);
    if (block) return { bytes: block.bytes, isIntact: true, isCorrected: block.wasDamaged, age: block.age };
    const bytes = length > 0 ? unstuffed(this.splitter.bits, length) : null;
    // The flags on both sides count as well.
    return bytes && { bytes, isIntact: isIntact(bytes), isCorrected: false, age: length + 16 };
  }
}
