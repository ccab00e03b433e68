import { Gunzip, Gzip } from 'fflate';
import { nextTurn } from '../../../foundation/next-turn';
import type { RadioCodec } from '../pacsat/radio-body';

/** Compressed this takes some 10 ms, after which links and timers have their turn. */
const PACK_STEP = 64 * 1024;
/** A few bytes from the air can unpack to a thousand times as many, so the limit is looked at after each step. */
const UNPACK_STEP = 1024;

/** What `packAhead` has made, for as long as somebody holds the body. */
const packedAhead = new WeakMap<Uint8Array, Uint8Array>();

export const radioCodec: RadioCodec = {
  gzip(body) {
    const ready = packedAhead.get(body);
    if (ready) return ready;
    const packer = new Packer();
    packer.push(body, true);
    return packer.packed();
  },

  gunzip(bytes, limit) {
    const parts: Uint8Array[] = [];
    let length = 0;
    const unpacker = new Gunzip((part) => {
      length += part.length;
      if (length > limit) throw new Error(`unpacks to more than ${limit} bytes`);
      parts.push(part);
    });
    for (const [step, isLast] of stepsOf(bytes, UNPACK_STEP)) unpacker.push(step, isLast);
    return joined(parts, length);
  },
};

/** Compresses a long body without holding up anything else. `radioCodec` then has the result at once. */
export async function packAhead(body: Uint8Array): Promise<void> {
  if (packedAhead.has(body)) return;
  const packer = new Packer();
  for (const [step, isLast] of stepsOf(body, PACK_STEP)) {
    packer.push(step, isLast);
    await nextTurn();
  }
  packedAhead.set(body, packer.packed());
}

class Packer {
  private readonly parts: Uint8Array[] = [];
  // The time would make two copies of one file differ.
  private readonly gzip = new Gzip({ level: 9, mtime: 0 }, (part) => this.parts.push(part));

  push(bytes: Uint8Array, isLast: boolean): void {
    this.gzip.push(bytes, isLast);
  }

  packed(): Uint8Array {
    return joined(
      this.parts,
      this.parts.reduce((length, part) => length + part.length, 0),
    );
  }
}

/** At least one, also of nothing. */
function* stepsOf(bytes: Uint8Array, length: number): Generator<readonly [step: Uint8Array, isLast: boolean]> {
  let end = 0;
  do {
    const start = end;
    end += length;
    yield [bytes.subarray(start, end), end >= bytes.length];
  } while (end < bytes.length);
}

function joined(parts: readonly Uint8Array[], length: number): Uint8Array {
  const whole = new Uint8Array(length);
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
