import { isIntact } from './frame-check';
import { bitsOf, FLAG, FlagSplitter, frameBits, unstuffed } from './hdlc';
import { CODE_WORD, checkBytesFor, correct } from './reed-solomon';

/**
 * FX.25 sends a usual frame with check bytes behind it, so that stations that don't know it still read the frame.
 * What comes is told by 64 bits that differ in half their places, so that they are recognised through errors.
 */
interface Format {
  /** The first 32 bits on the air and the last 32, each with its first bit lowest. */
  readonly tag: readonly [first: number, last: number];
  /** Bytes that hold the frame with its flags. */
  readonly data: number;
  readonly check: number;
}

/** From short to long. */
const FORMATS: readonly Format[] = [
  { tag: [0x369660ee, 0x8f056eb4], data: 32, check: 16 },
  { tag: [0x2dbb1776, 0xdbf869bd], data: 32, check: 32 },
  { tag: [0xf3d9b09e, 0xc7dc0508], data: 64, check: 16 },
  { tag: [0xbc09c00e, 0x1eb7b9cd], data: 64, check: 32 },
  { tag: [0xa724b796, 0x4a4abec4], data: 64, check: 64 },
  { tag: [0x00cc8fde, 0x26ff60a6], data: 128, check: 16 },
  { tag: [0x4f1cff4e, 0xff94dc63], data: 128, check: 32 },
  { tag: [0x543188d6, 0xab69db6a], data: 128, check: 64 },
  { tag: [0xdeae2836, 0x3adb0c13], data: 191, check: 64 },
  { tag: [0xc5835fae, 0x6e260b1a], data: 223, check: 32 },
  { tag: [0x8a532f3e, 0xb74db7df], data: 239, check: 16 },
];

/** Noise comes that close to one of the tags every few days, and what it is taken for then can't be put right. */
const TAG_ERRORS = 8;

/** The frame with its correction; null when it is too long for that. */
export function fx25Bits(frame: Uint8Array, checkBytes: number): readonly number[] | null {
  const bits = frameBits(frame);
  const format = FORMATS.find(({ data, check }) => check === checkBytes && data * 8 >= bits.length);
  if (!format) return null;
  const flag = bitsOf([FLAG]);
  for (let i = 0; bits.length < format.data * 8; i++) bits.push(flag[i % 8]!);
  const word = new Uint8Array(CODE_WORD - format.check);
  word.set(bytesOf(bits));
  const tag = format.tag.flatMap((half) => Array.from({ length: 32 }, (_, bit) => (half >>> bit) & 1));
  return [...tag, ...bits, ...bitsOf(checkBytesFor(word, format.check))];
}

interface CorrectedFrame {
  /** With its check sequence. */
  readonly bytes: Uint8Array;
  /** How many bits ago its block began. */
  readonly age: number;
  readonly wasDamaged: boolean;
}

/** Finds the blocks in a stream of bits. */
export class Fx25Reader {
  private first = 0;
  private last = 0;
  private format: Format | null = null;
  private bits: number[] = [];

  /** Whether a block is under way. */
  get isInBlock(): boolean {
    return this.format !== null;
  }

  push(bit: number): CorrectedFrame | null {
    if (!this.format) {
      this.first = (this.first >>> 1) | ((this.last & 1) << 31);
      this.last = (this.last >>> 1) | (bit << 31);
      this.format = formatOf(this.first, this.last);
      if (this.format) this.bits = [];
      return null;
    }
    const { data, check } = this.format;
    this.bits.push(bit);
    if (this.bits.length < (data + check) * 8) return null;
    this.format = null;
    return readBlock(bytesOf(this.bits), data, check);
  }
}

/** What the last 64 bits announce, if anything. This is asked for every bit, so it makes no objects. */
function formatOf(first: number, last: number): Format | null {
  for (const format of FORMATS) {
    if (onesIn(first ^ format.tag[0]) + onesIn(last ^ format.tag[1]) <= TAG_ERRORS) return format;
  }
  return null;
}

function readBlock(block: Uint8Array, data: number, check: number): CorrectedFrame | null {
  // Short blocks are code words whose middle is all zeros and isn't sent.
  const word = new Uint8Array(CODE_WORD);
  word.set(block.subarray(0, data));
  word.set(block.subarray(data), CODE_WORD - check);
  const errors = correct(word, check);
  if (errors === null || word.subarray(data, CODE_WORD - check).some((byte) => byte !== 0)) return null;
  const splitter = new FlagSplitter();
  for (const bit of bitsOf(word.subarray(0, data))) {
    const length = splitter.push(bit);
    const bytes = length > 0 ? unstuffed(splitter.bits, length) : null;
    if (bytes && isIntact(bytes)) return { bytes, age: block.length * 8, wasDamaged: errors > 0 };
  }
  return null;
}

function bytesOf(bits: readonly number[]): Uint8Array {
  const bytes = new Uint8Array(bits.length >> 3);
  bits.forEach((bit, i) => {
    bytes[i >> 3]! |= bit << (i & 7);
  });
  return bytes;
}

function onesIn(word: number): number {
  let rest = word - ((word >>> 1) & 0x55555555);
  rest = (rest & 0x33333333) + ((rest >>> 2) & 0x33333333);
  return Math.imul((rest + (rest >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24;
}
