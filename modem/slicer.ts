import { BitClock } from './bit-clock';
import { isIntact } from './frame-check';
import { Fx25Reader } from './fx25';
import { FlagSplitter, SHORTEST_FRAME_BITS, unstuffed } from './hdlc';
import { repaired } from './repair';

export interface HeardFrame {
  /** With its check sequence; null for one that is damaged beyond repair. */
  readonly bytes: Uint8Array | null;
  /** As it arrived, put right by FX.25, or with the one bit turned that makes its check sequence fit. */
  readonly state: 'intact' | 'corrected' | 'repaired' | 'damaged';
  /** How many bits ago it began. */
  readonly age: number;
}

/** Decides between the tones with a bias of its own towards one of them, and reads frames from that. */
export class Slicer {
  private readonly clock: BitClock;
  private readonly splitter = new FlagSplitter();
  private readonly fx25 = new Fx25Reader();
  private readonly repairs: boolean;
  private wasMark = false;

  /** `repairs` has it look for the one wrong bit in damaged frames. */
  constructor(bitsPerSample: number, repairs: boolean) {
    this.repairs = repairs;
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
    const length = this.splitter.push(bit, Math.abs(middle));
    const block = this.fx25.push(bit);
    if (block) return { bytes: block.bytes, state: block.wasDamaged ? 'corrected' : 'intact', age: block.age };
    return length < SHORTEST_FRAME_BITS ? null : this.readFrame(length);
  }

  private readFrame(length: number): HeardFrame | null {
    const { bits, certainty } = this.splitter;
    // The flags on both sides count as well.
    const age = length + 16;
    const bytes = unstuffed(bits, length);
    if (bytes && isIntact(bytes)) return { bytes, state: 'intact', age };
    // Between two flags that noise has made, there is noise.
    if (!this.hearsSignal) return null;
    const mended = this.repairs ? repaired(bits.slice(0, length), certainty) : null;
    if (mended) return { bytes: mended, state: 'repaired', age };
    return bytes && { bytes: null, state: 'damaged', age };
  }
}
