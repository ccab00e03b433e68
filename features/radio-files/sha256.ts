// Files are verified within one synchronous step, also on phones, where the platform's own digest isn't at hand for that.

const BLOCK = 64;

// The first 32 bits behind the point of the square roots of the first 8 primes and of the cube roots of the first 64.
const PRIMES = firstPrimes(64);
const INITIAL = PRIMES.slice(0, 8).map((prime) => fractionBits(Math.sqrt(prime)));
const ROUND = Int32Array.from(PRIMES, (prime) => fractionBits(Math.cbrt(prime)));

/**
 * Whole blocks are read straight from the input; the last 0 to 63 bytes go into a padded tail.
 * `words` is shared by the blocks, as addBlock overwrites all 64 entries each time.
 */
export function sha256(bytes: Uint8Array): Uint8Array {
  const state = Int32Array.from(INITIAL);
  const whole = bytes.length - (bytes.length % BLOCK);
  const words = new Int32Array(64);
  for (let at = 0; at < whole; at += BLOCK) addBlock(state, words, bytes, at);

  const rest = bytes.subarray(whole);
  // The padding takes at least 9 bytes, a mark and an 8-byte length: a rest of 55 fits one block
  // (55 + 9 = 64), a rest of 56 needs two.
  const tail = new Uint8Array(rest.length + 9 <= BLOCK ? BLOCK : 2 * BLOCK);
  tail.set(rest);
  tail[rest.length] = 0x80;
  const length = new DataView(tail.buffer);
  // The length counts bits and spans two words: 2 ** 29 bytes are 2 ** 32 bits, so the quotient is
  // the upper word, and the shift below leaves the lower one. Three bytes give 0 and 24.
  length.setUint32(tail.length - 8, Math.floor(bytes.length / 2 ** 29));
  length.setUint32(tail.length - 4, bytes.length << 3);
  for (let at = 0; at < tail.length; at += BLOCK) addBlock(state, words, tail, at);

  const digest = new DataView(new ArrayBuffer(32));
  state.forEach((word, index) => {
    // DataView writes the high byte first by default, as the digest needs.
    digest.setInt32(4 * index, word);
  });
  return new Uint8Array(digest.buffer);
}

export function toHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

function addBlock(state: Int32Array, words: Int32Array, bytes: Uint8Array, at: number): void {
  for (let i = 0; i < 16; i++) {
    const from = at + 4 * i;
    words[i] = (bytes[from]! << 24) | (bytes[from + 1]! << 16) | (bytes[from + 2]! << 8) | bytes[from + 3]!;
  }
  for (let i = 16; i < 64; i++) {
    const early = words[i - 15]!;
    const late = words[i - 2]!;
    const small0 = turn(early, 7) ^ turn(early, 18) ^ (early >>> 3);
    const small1 = turn(late, 17) ^ turn(late, 19) ^ (late >>> 10);
    // The sum can exceed 32 bits; storing it in an Int32Array wraps it as the algorithm requires.
    words[i] = words[i - 16]! + small0 + words[i - 7]! + small1;
  }
  let a = state[0]!;
  let b = state[1]!;
  let c = state[2]!;
  let d = state[3]!;
  let e = state[4]!;
  let f = state[5]!;
  let g = state[6]!;
  let h = state[7]!;
  for (let i = 0; i < 64; i++) {
    const choice = (e & f) ^ (~e & g);
    const majority = (a & b) ^ (a & c) ^ (b & c);
    const first = (h + (turn(e, 6) ^ turn(e, 11) ^ turn(e, 25)) + choice + ROUND[i]! + words[i]!) | 0;
    const second = (turn(a, 2) ^ turn(a, 13) ^ turn(a, 22)) + majority;
    // Moved from the last to the first, so each value is read before it is overwritten; `e` needs
    // the old `d`.
    h = g;
    g = f;
    f = e;
    e = (d + first) | 0;
    d = c;
    c = b;
    b = a;
    a = (first + second) | 0;
  }
  state[0]! += a;
  state[1]! += b;
  state[2]! += c;
  state[3]! += d;
  state[4]! += e;
  state[5]! += f;
  state[6]! += g;
  state[7]! += h;
}

/**
 * Rotates to the right, so bits that fall off come back on the left: turn(1, 7) is 1 << 25.
 */
function turn(word: number, by: number): number {
  return (word >>> by) | (word << (32 - by));
}

/**
 * The root of 2 is 1.41421356…, and its fraction times 2 ** 32 gives 0x6a09e667. From 2 ** 31 on,
 * `| 0` makes the number negative but keeps its bits.
 */
function fractionBits(root: number): number {
  return ((root % 1) * 2 ** 32) | 0;
}

function firstPrimes(count: number): number[] {
  const primes: number[] = [];
  for (let candidate = 2; primes.length < count; candidate++) {
    // `every` is true for the empty list, which lets 2 in as the first prime.
    if (primes.every((prime) => candidate % prime !== 0)) primes.push(candidate);
  }
  return primes;
}
