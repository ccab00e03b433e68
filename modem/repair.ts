import { ax25ToFrame } from '../core';
import { isIntact } from './frame-check';
import { unstuffed } from './hdlc';

/**
 * How many of the least certain decisions are tried the other way. With every try it gets likelier that a check sequence fits
 * by chance: with these, once in 6,500 damaged frames. (A mistaken tone spoils two bits, and of errors in an even number of
 * bits the check sequence misses twice as many as of all.)
 */
const TRIES = 5;

/** As a part of the usual certainty. When the next one is less certain than that, more than one decision is wrong. */
const LEAST_CERTAINTY = 0.15;

/**
 * The frame that a single wrong decision about its tones has damaged, with its check sequence; null when that doesn't explain
 * it. `certainty` tells how clear each decision was, and `doubtful` which tones hang on it.
 */
export function repaired(bits: Uint8Array, certainty: Float32Array, doubtful: Uint32Array): Uint8Array | null {
  const places = Array.from(bits, (_, place) => place).sort((one, other) => certainty[one]! - certainty[other]!);
  const certaintyAt = (rank: number) => certainty[places[rank]!]!;
  if (certaintyAt(TRIES) < LEAST_CERTAINTY * certaintyAt(places.length >> 1)) return null;
  for (const place of places.slice(0, TRIES)) {
    const bytes = unstuffed(withOtherTones(bits, place, doubtful[place]!));
    if (bytes && isIntact(bytes) && isAprs(bytes.subarray(0, -2))) return bytes;
  }
  return null;
}

/** The lowest digit of `tones` stands for the one at that place, the next for the one before. */
function withOtherTones(bits: Uint8Array, place: number, tones: number): Uint8Array {
  const turned = bits.slice();
  for (let at = place, rest = tones; rest !== 0 && at >= 0; at--, rest >>>= 1) {
    if ((rest & 1) === 0) continue;
    // A bit is a change of tone or none, so each tone has a part in two of them.
    turned[at]! ^= 1;
    if (at + 1 < turned.length) turned[at + 1]! ^= 1;
  }
  return turned;
}

/** Connected mode asks for its frames again by itself, so only packets are worth a guess. */
function isAprs(frame: Uint8Array): boolean {
  const read = ax25ToFrame(frame);
  return read.ok && read.value.pid === undefined;
}
