import { SlidingWindow } from './sliding-window';
import { Spectrum } from './spectrum';

/** Samples that are looked at in one piece: at 8 kHz few enough for gaps to show, and enough to tell tones apart. */
const PIECE = 512;
const MEMORY_SECONDS = 1.5;
const LATEST = 12;

/** Where a tone's neighbourhood begins and ends, in steps of the spectrum. What is nearer belongs to its keying. */
const NEAR = 3;
const FAR = 4;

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
  private readonly stepHz: number;
  private readonly lowest: number;
  private readonly highest: number;
  private readonly most: number;
  private readonly window = new SlidingWindow(PIECE, PIECE / 2);
  private readonly spectrum = new Spectrum(PIECE);
  private spectra: readonly Float32Array[] = [];
  private latest = new Float32Array(PIECE / 2 + 1);

  constructor(rate: number, minHz: number, maxHz: number) {
    this.stepHz = rate / PIECE;
    this.lowest = Math.max(1, Math.round(minHz / this.stepHz));
    this.highest = Math.min(PIECE / 2 - 1, Math.round(maxHz / this.stepHz));
    this.most = Math.round((2 * MEMORY_SECONDS * rate) / PIECE);
  }

  push(block: Float32Array): void {
    this.window.slide(block, (samples, start) => {
      this.spectra = [...this.spectra.slice(1 - this.most), this.spectrum.powers(samples, start)];
      this.latest = meanOf(this.spectra.slice(-LATEST));
    });
  }

  strongest(): FoundTone | null {
    const mean = meanOf(this.spectra);
    let found = 0;
    for (let step = this.lowest; step <= this.highest; step++) {
      const isPeak = mean[step]! >= mean[step - 1]! && mean[step]! > mean[step + 1]!;
      if (!isPeak || (found > 0 && mean[step]! <= mean[found]!)) continue;
      if (mean[step]! > AUDIBLE * around(mean, step) && this.changeOf(step, mean[step]!) > LEAST_CHANGE) found = step;
    }
    if (found === 0) return null;
    const power = Math.max(...this.spectra.map((spectrum) => spectrum[found]!));
    return { hz: (found + offsetOfPeak(mean, found)) * this.stepHz, power };
  }

  /** The noise beside a tone, by its power in a window of so many seconds. */
  noiseNear(hz: number, seconds: number): number {
    return around(this.latest, Math.round(hz / this.stepHz)) / this.stepHz / seconds;
  }

  /** How far the power strays from its mean, as a part of that. */
  private changeOf(step: number, mean: number): number {
    const squares = this.spectra.reduce((sum, spectrum) => sum + (spectrum[step]! - mean) ** 2, 0);
    return Math.sqrt(squares / this.spectra.length) / mean;
  }
}

/** What there is beside a step. A radio's filter may end there, so the emptier side counts less. */
function around(spectrum: Float32Array, step: number): number {
  const near: number[] = [];
  for (let distance = NEAR; distance <= FAR; distance++) {
    near.push(spectrum[step - distance] ?? 0, spectrum[step + distance] ?? 0);
  }
  near.sort((a, b) => a - b);
  return Math.max(QUIETEST, near[Math.floor(near.length * 0.6)]!);
}

function meanOf(spectra: readonly Float32Array[]): Float32Array<ArrayBuffer> {
  const mean = new Float32Array(PIECE / 2 + 1);
  for (const spectrum of spectra) {
    for (let step = 0; step < mean.length; step++) mean[step]! += spectrum[step]! / spectra.length;
  }
  return mean;
}

/** How far a tone lies beside the step where it is strongest. */
function offsetOfPeak(spectrum: Float32Array, peak: number): number {
  const [before, at, after] = [-1, 0, 1].map((offset) => Math.log(Math.max(QUIETEST, spectrum[peak + offset]!)));
  const curve = before! - 2 * at! + after!;
  return curve === 0 ? 0 : (before! - after!) / (2 * curve);
}
