import { ax25ToFrame, ax25ToLinkFrame } from '../core';
import { isIntact } from './frame-check';
import { unstuffed } from './hdlc';

/**
 * How many of the least certain bits are tried. With every try it gets likelier that a check sequence fits by chance:
 * with these, once in more than 5,000 damaged frames.
 */
const TRIES = 12;

/**
 * The frame that a single wrong decision between the tones has damaged, with its check sequence; null when that doesn't
 * explain it. `certainty` tells how clear each decision was.
 */
export function repaired(bits: Uint8Array, certainty: Float32Array): Uint8Array | null {
  const places = Array.from({ length: bits.length - 1 }, (_, place) => place);
  const doubtful = places.sort((one, other) => certainty[one]! - certainty[other]!).slice(0, TRIES);
  for (const place of doubtful) {
    // A bit is a change of tone or none, so the tone that was mistaken has spoilt two of them.
    const tried = bits.slice();
    tried[place]! ^= 1;
    tried[place + 1]! ^= 1;
    const bytes = unstuffed(tried);
    if (bytes && isIntact(bytes) && isAx25(bytes.subarray(0, -2))) return bytes;
  }
  return null;
}

function isAx25(frame: Uint8Array): boolean {
  return ax25ToFrame(frame).ok || ax25ToLinkFrame(frame).ok;
}
