import { MEMORY_RATE, type SoundMemory } from './sound-memory';

/**
 * The strength falls alike on both sides of the right place. It is compared at this distance, in samples: by then the black
 * that follows a sync pulse no longer adds to it.
 */
const ASIDE = 20;

export interface TonePulse {
  /** The number of the sample at which it begins, with a fraction. */
  readonly at: number;
  /** How much of the sound it was, from 0 to 1. */
  readonly share: number;
}

/**
 * Where a tone of that many samples lies best, at most `range` samples off the expected place. With several places it is
 * looked for around all of them together, and the answer is for the first.
 */
export function findPulse(
  memory: SoundMemory,
  expected: readonly [number, ...number[]],
  range: number,
  length: number,
  hz: number,
): TonePulse {
  const count = Math.round(2 * range) + 1 + 2 * ASIDE;
  const strengths = new Float64Array(count);
  const powers = new Float64Array(count);
  for (const place of expected) addStrengths(memory, Math.round(place - range) - ASIDE, length, hz, strengths, powers);
  let best = ASIDE;
  for (let i = ASIDE; i < count - ASIDE; i++) if (strengths[i]! > strengths[best]!) best = i;
  const aside = Math.min(ASIDE, Math.round(length / 5));
  const [before, at, after] = [strengths[best - aside]!, strengths[best]!, strengths[best + aside]!];
  const fall = at - Math.min(before, after);
  const lean = fall <= 0 ? 0 : (aside * (after - before)) / (2 * fall);
  const power = powers[best]! * expected.length;
  return {
    // On the average a pulse begins half a sample before the first one that is a part of it.
    at: Math.round(expected[0] - range) - ASIDE + best + lean - 0.5,
    // Digital silence is no tone, whatever rounding leaves of it.
    share: power < length ? 0 : (2 * at * at) / (length * power),
  };
}

/** Adds, for every place from `start` on, how strong the tone is that begins there, and how strong all of the sound. */
function addStrengths(
  memory: SoundMemory,
  start: number,
  length: number,
  hz: number,
  strengths: Float64Array,
  powers: Float64Array,
): void {
  const sound = memory.read(start, start + strengths.length + length - 1);
  const [real, imaginary] = mixed(sound, hz);
  let [a, b, power] = [0, 0, 0];
  for (let i = 0; i < sound.length; i++) {
    a += real[i]!;
    b += imaginary[i]!;
    power += sound[i]! * sound[i]!;
    const place = i - length + 1;
    if (place < 0) continue;
    strengths[place]! += Math.hypot(a, b);
    powers[place]! += power;
    a -= real[place]!;
    b -= imaginary[place]!;
    power -= sound[place]! * sound[place]!;
  }
}

/**
 * How much higher than expected a tone is, in Hz, which is heard at several places for so many samples. It is measured by how
 * its phase moves from part to part, which tells up to half a turn.
 */
export function detuning(
  memory: SoundMemory,
  places: readonly number[],
  length: number,
  hz: number,
  partLength: number,
): number {
  let [turnReal, turnImaginary] = [0, 0];
  for (const place of places) {
    const start = Math.round(place);
    const [real, imaginary] = mixed(memory.read(start, start + length), hz);
    let [lastReal, lastImaginary] = [0, 0];
    for (let part = 0; (part + 1) * partLength <= length; part++) {
      let [a, b] = [0, 0];
      for (let i = part * partLength; i < (part + 1) * partLength; i++) {
        a += real[i]!;
        b += imaginary[i]!;
      }
      turnReal += a * lastReal + b * lastImaginary;
      turnImaginary += b * lastReal - a * lastImaginary;
      [lastReal, lastImaginary] = [a, b];
    }
  }
  return (Math.atan2(turnImaginary, turnReal) / (2 * Math.PI)) * (MEMORY_RATE / partLength);
}

/** The sound as seen from a tone, which then stands still. */
function mixed(sound: Int16Array, hz: number): readonly [Float64Array, Float64Array] {
  const radians = (2 * Math.PI * hz) / MEMORY_RATE;
  const [real, imaginary] = [new Float64Array(sound.length), new Float64Array(sound.length)];
  for (let i = 0; i < sound.length; i++) {
    real[i] = sound[i]! * Math.cos(radians * i);
    imaginary[i] = -sound[i]! * Math.sin(radians * i);
  }
  return [real, imaginary];
}

/** The strength of several tones, each by itself, in so many samples. */
export function powersOf(memory: SoundMemory, from: number, length: number, tones: readonly number[]): number[] {
  const start = Math.round(from);
  const sound = memory.read(start, start + length);
  return tones.map((hz) => {
    const [real, imaginary] = mixed(sound, hz);
    let [a, b] = [0, 0];
    for (let i = 0; i < length; i++) {
      const weight = 1 - Math.cos((2 * Math.PI * (i + 0.5)) / length);
      a += weight * real[i]!;
      b += weight * imaginary[i]!;
    }
    return a * a + b * b;
  });
}
