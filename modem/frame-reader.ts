import { isIntact } from './frame-check';
import { Fx25Reader } from './fx25';
import { FlagSplitter, SHORTEST_FRAME_BITS, unstuffed } from './hdlc';
import { repaired } from './repair';
import type { DecidedTone } from './tone-sequence';

export interface HeardFrame {
  /** With its check sequence; null for one that is damaged beyond repair. */
  readonly bytes: Uint8Array | null;
  /** As it arrived, put right by FX.25, or with the doubtful tones turned that make its check sequence fit. */
  readonly state: 'intact' | 'corrected' | 'repaired' | 'damaged';
  /** How many bits ago it began. */
  readonly age: number;
}

/** Reads frames from the tones that somebody else has told apart. */
export class FrameReader {
  private readonly splitter = new FlagSplitter();
  private readonly fx25 = new Fx25Reader();
  private readonly repairs: boolean;
  private before = 0;

  /** `repairs` has it try another reading of damaged frames. */
  constructor(repairs: boolean) {
    this.repairs = repairs;
  }

  /** A frame that was damaged may still come out of the block around it. */
  get isInBlock(): boolean {
    return this.fx25.isInBlock;
  }

  /** The tone of the next bit, and whether there is a signal at all. */
  push(decided: DecidedTone, isSignal: boolean): HeardFrame | null {
    const bit = decided.tone === this.before ? 1 : 0;
    this.before = decided.tone;
    const length = this.splitter.push(bit, decided);
    const block = this.fx25.push(bit);
    if (block) return { bytes: block.bytes, state: block.wasDamaged ? 'corrected' : 'intact', age: block.age };
    return length < SHORTEST_FRAME_BITS ? null : this.readFrame(length, isSignal);
  }

  private readFrame(length: number, isSignal: boolean): HeardFrame | null {
    const { bits, certainty, doubtful } = this.splitter;
    // The flags on both sides count as well.
    const age = length + 16;
    const bytes = unstuffed(bits, length);
    if (bytes && isIntact(bytes)) return { bytes, state: 'intact', age };
    // Between two flags that noise has made, there is noise.
    if (!isSignal) return null;
    // A block around the frame tells for certain what would be a guess here.
    const mended = this.repairs && !this.isInBlock ? repaired(bits.slice(0, length), certainty, doubtful) : null;
    if (mended) return { bytes: mended, state: 'repaired', age };
    return bytes && { bytes: null, state: 'damaged', age };
  }
}
