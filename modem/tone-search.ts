import { SlidingWindow } from './sliding-window';

/** How much sound is looked at in one piece: short enough for gaps to show, long enough to tell tones apart. */
const WINDOW_SECONDS = 0.064;
const MEMORY_SECONDS = 1.5;

/** Where a tone's neighbourhood begins and ends, in steps of the spectrum. What is nearer belongs to its keying. */
const NEAR = 3;
const FAR = 7;

/** How much more power than its neighbourhood a tone has, gaps included, that could be read. */
const AUDIBLE = 4.5;
/** A tone that hardly changes is a carrier, or somebody who tunes a transmitter. */
const LEAST_CHANGE = 0.35;
/** What counting in whole numbers leaves of perfect silence. */
const QUIETEST = 1e-12;

export interface FoundTone {
  readonly hz: number;
  /** While it is on. */
  readonly power: number;
}

/** Looks for a tone that is switched on and off, by the sound of the last moments. */
export class ToneSearch {
  private readonly length: number;
  private readonly stepHz: number;
  private readonly firstStep: number;
  private readonly steps: number;
  private readonly window: SlidingWindow;
  private readonly taper: Float32Array;
  private readonly cosines: Float32Array;
  private spectra: readonly Float32Array[] = [];
  private mean: Float32Array;

  constructor(rate: number, minHz: number, maxHz: number) {
    this.length = 4 * Math.round((WINDOW_SECONDS * rate) / 4);
    this.stepHz = rate / this.length;
    this.firstStep = Math.max(1, Math.round(minHz / this.stepHz) - FAR);
    this.steps = Math.round(maxHz / this.stepHz) + FAR + 1 - this.firstStep;
    this.mean = new Float32Array(this.steps);
    this.window = new SlidingWindow(this.length, this.length / 2);
    const turns = Float32Array.from({ length: this.length }, (_, i) => (2 * Math.PI * i) / this.length);
    this.cosines = turns.map(Math.cos);
    this.taper = this.cosines.map((cosine) => (1 - cosine) / this.length);
  }

  push(block: Float32Array): void {
    const before = this.spectra;
    const most = Math.round((2 * MEMORY_SECONDS) / WINDOW_SECONDS);
    this.window.slide(block, (samples, start) => {
      this.spectra = [...this.spectra.slice(1 - most), this.spectrumOf(samples, start)];
    });
    if (this.spectra !== before) this.mean = meanOf(this.spectra, this.steps);
  }

  strongest(): FoundTone | null {
    const { mean, spectra } = this;
    let found = 0;
    for (let i = FAR; i < this.steps - FAR; i++) {
      const isPeak = mean[i]! >= mean[i - 1]! && mean[i]! > mean[i + 1]!;
      if (!isPeak || (found > 0 && mean[i]! <= mean[found]!)) continue;
      if (mean[i]! > AUDIBLE * this.around(i) && this.changeOf(i) > LEAST_CHANGE) found = i;
    }
    if (found === 0) return null;
    return {
      hz: (this.firstStep + found + offsetOfPeak(mean, found)) * this.stepHz,
      power: Math.max(...spectra.map((spectrum) => spectrum[found]!)),
    };
  }

  /** The noise beside a tone, by its power in a window of so many seconds. */
  noiseNear(hz: number, seconds: number): number {
    return (this.around(Math.round(hz / this.stepHz) - this.firstStep) * WINDOW_SECONDS) / seconds;
  }

  /** A radio's filter may end beside the tone, so the emptier side counts less. */
  private around(step: number): number {
    const near: number[] = [];
    for (let distance = NEAR; distance <= FAR; distance++) {
      near.push(this.mean[step - distance] ?? 0, this.mean[step + distance] ?? 0);
    }
    near.sort((a, b) => a - b);
    return Math.max(QUIETEST, near[Math.floor(near.length * 0.6)]!);
  }

  /** How far the power strays from its mean, as a part of that. */
  private changeOf(step: number): number {
    const mean = this.mean[step]!;
    const squares = this.spectra.reduce((sum, spectrum) => sum + (spectrum[step]! - mean) ** 2, 0);
    return Math.sqrt(squares / this.spectra.length) / mean;
  }

  private spectrumOf(samples: Float32Array, start: number): Float32Array {
    const { length, taper, cosines, firstStep } = this;
    const tapered = taper.map((share, i) => share * samples[start + i]!);
    return Float32Array.from({ length: this.steps }, (_, step) => {
      let [a, b] = [0, 0];
      // A sine is the cosine of a quarter turn before.
      let [turn, before] = [0, 0.75 * length];
      for (let i = 0; i < length; i++) {
        a += tapered[i]! * cosines[turn]!;
        b += tapered[i]! * cosines[before]!;
        turn += firstStep + step;
        if (turn >= length) turn -= length;
        before += firstStep + step;
        if (before >= length) before -= length;
      }
      return a * a + b * b;
    });
  }
}

function meanOf(spectra: readonly Float32Array[], steps: number): Float32Array {
  const mean = new Float32Array(steps);
  for (const spectrum of spectra) {
    for (let i = 0; i < steps; i++) mean[i]! += spectrum[i]! / spectra.length;
  }
  return mean;
}

/** How far a tone lies beside the step where it is strongest. */
function offsetOfPeak(spectrum: Float32Array, peak: number): number {
  const [before, at, after] = [-1, 0, 1].map((offset) => Math.log(Math.max(QUIETEST, spectrum[peak + offset]!)));
  const curve = before! - 2 * at! + after!;
  return curve === 0 ? 0 : (before! - after!) / (2 * curve);
}
