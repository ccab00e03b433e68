import { frameCheck } from './frame-check';

/** Stands between frames and, repeated, before the first: six ones in a row, which stuffing keeps out of the frames. */
export const FLAG = 0x7e;

/** Addresses of two stations and a control byte. */
const SHORTEST_FRAME = 15;
export const SHORTEST_FRAME_BITS = (SHORTEST_FRAME + 2) * 8;
/** The longest frame that the station itself takes. */
const LONGEST_FRAME = 4096;
const MOST_BITS = (LONGEST_FRAME + 2) * 10;

export function bitsOf(bytes: Iterable<number>): number[] {
  const bits: number[] = [];
  for (const byte of bytes) for (let bit = 0; bit < 8; bit++) bits.push((byte >> bit) & 1);
  return bits;
}

/** A frame with its check sequence, between two flags. */
export function frameBits(frame: Uint8Array): number[] {
  const check = frameCheck(frame);
  const bits = bitsOf([FLAG]);
  let ones = 0;
  for (const bit of bitsOf([...frame, check & 0xff, check >> 8])) {
    bits.push(bit);
    ones = bit === 1 ? ones + 1 : 0;
    if (ones < 5) continue;
    bits.push(0);
    ones = 0;
  }
  bits.push(...bitsOf([FLAG]));
  return bits;
}

/** The bytes between two flags, given as bits with their stuffing; null when they can't be a frame. */
export function unstuffed(bits: Uint8Array, length = bits.length): Uint8Array | null {
  const bytes = new Uint8Array(length >> 3);
  let count = 0;
  let ones = 0;
  for (let i = 0; i < length; i++) {
    const bit = bits[i]!;
    if (ones === 5) {
      if (bit === 1) return null;
      ones = 0;
      continue;
    }
    ones = bit === 1 ? ones + 1 : 0;
    if (bit === 1) bytes[count >> 3]! |= 1 << (count & 7);
    count++;
  }
  const size = count >> 3;
  return (count & 7) === 0 && size >= SHORTEST_FRAME + 2 ? bytes.subarray(0, size) : null;
}

/** Cuts a stream of bits at its flags. */
export class FlagSplitter {
  /** What stands since the last flag, a part of the next flag included. */
  readonly bits = new Uint8Array(MOST_BITS);
  /** How clearly each of them was heard, and which tones up to there it would take to read it otherwise. */
  readonly certainty = new Float32Array(MOST_BITS);
  readonly doubtful = new Uint32Array(MOST_BITS);
  private length = 0;
  private last = 0;
  private isInside = false;

  /** The number of bits between two flags when this bit ends the second one, else 0. */
  push(bit: number, { certainty, doubtful } = CERTAIN): number {
    this.last = ((this.last << 1) | bit) & 0xff;
    if (this.last === FLAG) {
      const between = this.isInside ? this.length - 7 : 0;
      this.isInside = true;
      this.length = 0;
      return Math.max(0, between);
    }
    // Seven ones never stand in a frame: the sender has given up, or nobody sends.
    if ((this.last & 0x7f) === 0x7f || this.length === MOST_BITS) this.isInside = false;
    if (this.isInside) {
      this.certainty[this.length] = certainty;
      this.doubtful[this.length] = doubtful;
      this.bits[this.length++] = bit;
    }
    return 0;
  }
}

const CERTAIN = { certainty: 1, doubtful: 0 };
