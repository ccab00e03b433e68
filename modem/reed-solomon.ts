/** Bytes of a whole code word. */
export const CODE_WORD = 255;

/** x^8 + x^4 + x^3 + x^2 + 1 makes the field; its powers of 2 from the first on are the roots of the code. */
const FIELD = 0x11d;

const POWERS = new Uint8Array(2 * CODE_WORD);
const LOGARITHMS = new Uint8Array(256);
for (let power = 0, value = 1; power < CODE_WORD; power++) {
  POWERS[power] = value;
  POWERS[power + CODE_WORD] = value;
  LOGARITHMS[value] = power;
  value = value & 0x80 ? (value << 1) ^ FIELD : value << 1;
}

function times(one: number, other: number): number {
  return one === 0 || other === 0 ? 0 : POWERS[LOGARITHMS[one]! + LOGARITHMS[other]!]!;
}

function over(one: number, other: number): number {
  return one === 0 ? 0 : POWERS[LOGARITHMS[one]! + CODE_WORD - LOGARITHMS[other]!]!;
}

/** The check bytes, by which half as many wrong bytes can be put right. `data` fills the rest of the code word. */
export function checkBytesFor(data: Uint8Array, count: number): Uint8Array {
  const generator = generatorOf(count);
  const check = new Uint8Array(count);
  for (const byte of data) {
    const feedback = byte ^ check[0]!;
    check.copyWithin(0, 1);
    check[count - 1] = 0;
    for (let i = 0; i < count; i++) check[i]! ^= times(feedback, generator[i + 1]!);
  }
  return check;
}

/** The product of (x - root) for every root, highest power first. */
function generatorOf(count: number): readonly number[] {
  let generator = [1];
  for (let root = 1; root <= count; root++) {
    const shifted = [...generator, 0];
    generator = shifted.map((factor, i) => factor ^ times(generator[i - 1] ?? 0, POWERS[root]!));
  }
  return generator;
}

/** Puts wrong bytes of a code word right, in place. Answers how many there were, or null when there are too many. */
export function correct(word: Uint8Array, checkBytes: number): number | null {
  const syndromes = Array.from({ length: checkBytes }, (_, i) =>
    word.reduce((sum, byte) => times(sum, POWERS[i + 1]!) ^ byte, 0),
  );
  if (syndromes.every((syndrome) => syndrome === 0)) return 0;
  const locator = locatorOf(syndromes);
  const errors = locator.length - 1;
  if (errors * 2 > checkBytes) return null;
  const evaluator = Array.from({ length: errors }, (_, i) =>
    locator.slice(0, i + 1).reduce((sum, factor, j) => sum ^ times(factor, syndromes[i - j]!), 0),
  );
  const slope = locator.map((factor, power) => (power % 2 === 1 ? factor : 0)).slice(1);
  const found: (readonly [place: number, error: number])[] = [];
  for (let place = 0; place < CODE_WORD; place++) {
    const inverse = POWERS[(place + 1) % CODE_WORD]!;
    if (valueAt(locator, inverse) !== 0) continue;
    found.push([place, over(valueAt(evaluator, inverse), valueAt(slope, inverse))]);
  }
  if (found.length !== errors) return null;
  for (const [place, error] of found) word[place]! ^= error;
  return errors;
}

/** The shortest recurrence that makes the syndromes (Berlekamp and Massey); its roots tell the places of the errors. */
function locatorOf(syndromes: readonly number[]): readonly number[] {
  let locator = [1];
  let previous = [1];
  let previousGap = 1;
  let length = 0;
  let age = 1;
  syndromes.forEach((_, n) => {
    let gap = 0;
    for (let i = 0; i <= length; i++) gap ^= times(locator[i] ?? 0, syndromes[n - i]!);
    if (gap === 0) {
      age++;
      return;
    }
    const scale = over(gap, previousGap);
    const size = Math.max(locator.length, previous.length + age);
    const next = Array.from({ length: size }, (_, i) => (locator[i] ?? 0) ^ times(scale, previous[i - age] ?? 0));
    if (2 * length <= n) {
      [previous, previousGap, length, age] = [locator, gap, n + 1 - length, 1];
    } else {
      age++;
    }
    locator = next;
  });
  return locator.slice(0, length + 1);
}

/** Of a polynomial with its lowest power first. */
function valueAt(factors: readonly number[], x: number): number {
  return factors.reduceRight((sum, factor) => times(sum, x) ^ factor, 0);
}
