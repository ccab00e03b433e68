import { MEMORY_RATE, type SoundMemory } from './sound-memory';

/** All that a picture consists of, and as much above and below as radios are off tune. */
const LOWEST_HZ = 1300;
const STEP_HZ = 150;
const TONES = 9;

/**
 * In noise the tone has to be heard for longer, which blurs the picture: so many samples are best from that much noise up,
 * as a part of the signal's power and for each sample.
 */
const LENGTHS: readonly (readonly [noise: number, samples: number])[] = [
  [5, 108],
  [1.5, 72],
  [0.5, 48],
  [0.15, 36],
  [0.015, 24],
];

/** How many samples a pixel's tone is taken from in so much noise; 0 stands for as few as possible. */
export function blurIn(noise: number): number {
  return LENGTHS.find(([least]) => noise >= least)?.[1] ?? 0;
}

/** Reads the tones of so many pixels, which follow each other evenly from one sample to another, in Hz. */
export function readPixels(memory: SoundMemory, from: number, to: number, count: number, noise: number): Float32Array {
  const length = blurIn(noise);
  return length === 0 ? bySpeed(memory, from, to, count) : byLikeness(memory, from, to, count, ToneBank.of(length));
}

/** What comes before and after a line is no part of it: the pixels at its ends are like those beside them. */
function within(place: number, from: number, to: number, margin: number): number {
  return Math.min(Math.max(place, from + margin), to - margin);
}

/** Asks for each pixel which tone the sound around it is most like. */
function byLikeness(memory: SoundMemory, from: number, to: number, count: number, bank: ToneBank): Float32Array {
  const start = Math.floor(from - bank.length / 2);
  const sound = memory.read(start, Math.ceil(to + bank.length / 2));
  const step = (to - from) / count;
  return Float32Array.from({ length: count }, (_, pixel) => {
    const middle = within(from + (pixel + 0.5) * step, from, to, bank.length / 2);
    return bank.toneAt(sound, Math.max(0, Math.round(middle - bank.length / 2) - start));
  });
}

class ToneBank {
  private static readonly banks = new Map<number, ToneBank>();
  readonly length: number;
  private readonly waves: readonly (readonly [Float32Array, Float32Array])[];
  private readonly powers = new Float64Array(TONES);

  static of(length: number): ToneBank {
    const bank = ToneBank.banks.get(length) ?? new ToneBank(length);
    ToneBank.banks.set(length, bank);
    return bank;
  }

  private constructor(length: number) {
    this.length = length;
    this.waves = Array.from({ length: TONES }, (_, tone) => {
      const radians = (2 * Math.PI * (LOWEST_HZ + tone * STEP_HZ)) / MEMORY_RATE;
      const wave = (of: (angle: number) => number) =>
        Float32Array.from({ length }, (_, i) => of(radians * i) * (1 - Math.cos((2 * Math.PI * (i + 0.5)) / length)));
      return [wave(Math.cos), wave(Math.sin)];
    });
  }

  toneAt(sound: Int16Array, start: number): number {
    const { length, powers } = this;
    let best = 0;
    for (let tone = 0; tone < TONES; tone++) {
      const [cos, sin] = this.waves[tone]!;
      let [real, imaginary] = [0, 0];
      for (let i = 0; i < length; i++) {
        const sample = sound[start + i]!;
        real += sample * cos[i]!;
        imaginary += sample * sin[i]!;
      }
      powers[tone] = real * real + imaginary * imaginary;
      if (powers[tone]! > powers[best]!) best = tone;
    }
    return LOWEST_HZ + (best + this.lean(best)) * STEP_HZ;
  }

  /** On a logarithmic scale the power around the right tone is a parabola. */
  private lean(best: number): number {
    if (best === 0 || best === TONES - 1) return 0;
    const [before = 0, at = 0, after = 0] = [-1, 0, 1].map((side) => Math.log(this.powers[best + side]! + 1));
    const bend = before - 2 * at + after;
    return bend >= 0 ? 0 : (before - after) / (2 * bend);
  }
}

// Without noise the sharpest picture comes from how fast the phase turns.

const CENTRE_HZ = 1900;
const HALF_WIDTH_HZ = 1600;
const TAPS = 25;
/** So many samples next to the ends of a line are mixed with what lies beyond them, and show as a coloured stripe. */
const EDGE = 8;
const [REAL_TAPS, IMAGINARY_TAPS] = bandPass();

function bySpeed(memory: SoundMemory, from: number, to: number, count: number): Float32Array {
  const half = (TAPS - 1) / 2;
  const start = Math.floor(from) - 2;
  const turns = Math.ceil(to) + 2 - start;
  const sound = memory.read(start - 1 - half, start + turns + half);
  const [real, imaginary] = [new Float32Array(turns), new Float32Array(turns)];
  let [lastReal, lastImaginary] = [0, 0];
  for (let i = 0; i <= turns; i++) {
    let [a, b] = [0, 0];
    for (let tap = 0; tap < TAPS; tap++) {
      const sample = sound[i + tap]!;
      a += sample * REAL_TAPS[tap]!;
      b += sample * IMAGINARY_TAPS[tap]!;
    }
    if (i > 0) {
      real[i - 1] = a * lastReal + b * lastImaginary;
      imaginary[i - 1] = b * lastReal - a * lastImaginary;
    }
    [lastReal, lastImaginary] = [a, b];
  }
  const step = (to - from) / count;
  const reach = Math.max(1, step) / 2;
  return Float32Array.from({ length: count }, (_, pixel) => {
    // A turn lies between two samples.
    const middle = within(from + (pixel + 0.5) * step, from, to, EDGE) - start + 0.5;
    let [a, b] = [0, 0];
    for (let i = Math.floor(middle - reach); i < middle + reach; i++) {
      const overlap = Math.min(i + 1, middle + reach) - Math.max(i, middle - reach);
      a += overlap * real[i]!;
      b += overlap * imaginary[i]!;
    }
    return (Math.atan2(b, a) * MEMORY_RATE) / (2 * Math.PI);
  });
}

/** Passes tones around the centre and none of their mirror images, so that they become a turning phase. */
function bandPass(): readonly [Float32Array, Float32Array] {
  const middle = (TAPS - 1) / 2;
  const tap = (i: number, wave: (angle: number) => number) => {
    const x = (2 * Math.PI * (i - middle)) / MEMORY_RATE;
    const sinc = i === middle ? HALF_WIDTH_HZ : Math.sin(HALF_WIDTH_HZ * x) / x;
    return sinc * (1 + Math.cos((Math.PI * (i - middle)) / (middle + 1))) * wave(CENTRE_HZ * x);
  };
  return [
    Float32Array.from({ length: TAPS }, (_, i) => tap(i, Math.cos)),
    Float32Array.from({ length: TAPS }, (_, i) => tap(i, (angle) => -Math.sin(angle))),
  ];
}
