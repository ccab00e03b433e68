import { SlidingWindow } from './sliding-window';
import { Spectrum } from './spectrum';

/** Samples that are looked at in one piece: at 8 kHz few enough for gaps to show, and enough to tell tones apart. */
const PIECE = 512;
const REMEMBERED_SECONDS = 3;
const SEARCHED_SECONDS = 1.5;
const NOISE_SECONDS = 0.5;

/** In steps of the spectrum: what is nearer to a tone belongs to its keying, and what lies further off may be filtered out. */
const BESIDE = [-4, -3, 3, 4];

/** How much more power than beside it there is, gaps included, in a tone that could be read. */
const AUDIBLE = 4.5;
/** What is so much weaker than the loudest sound is likely a part of that: of packets, or of speech. */
const OVERTONE = 1 / 300;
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
  private readonly piecesPerSecond: number;
  private readonly stepHz: number;
  private readonly lowest: number;
  private readonly highest: number;
  private readonly window = new SlidingWindow(PIECE, PIECE / 2);
  private readonly spectrum = new Spectrum(PIECE);
  private spectra: readonly Float32Array[] = [];

  constructor(rate: number, minHz: number, maxHz: number) {
    this.piecesPerSecond = (2 * rate) / PIECE;
    this.stepHz = rate / PIECE;
    this.lowest = Math.max(1, Math.round(minHz / this.stepHz));
    this.highest = Math.min(PIECE / 2 - 1, Math.round(maxHz / this.stepHz));
  }

  push(block: Float32Array): void {
    this.window.slide(block, (samples, start) => {
      const kept = this.spectra.slice(-REMEMBERED_SECONDS * this.piecesPerSecond);
      this.spectra = [...kept, this.spectrum.powers(samples, start)];
    });
  }

  strongest(): FoundTone | null {
    const spectra = this.heard(SEARCHED_SECONDS, 0);
    const mean = Float32Array.from({ length: PIECE / 2 + 1 }, (_, step) => meanAt(spectra, step));
    const least = OVERTONE * Math.max(...mean.subarray(this.lowest, this.highest + 1));
    let found = 0;
    for (let step = this.lowest; step <= this.highest; step++) {
      const isPeak = mean[step]! >= mean[step - 1]! && mean[step]! > mean[step + 1]!;
      if (!isPeak || mean[step]! < Math.max(least, found > 0 ? mean[found]! : 0)) continue;
      if (mean[step]! > AUDIBLE * noiseAt(spectra, step) && changeAt(spectra, step) > LEAST_CHANGE) found = step;
    }
    if (found === 0) return null;
    const power = Math.max(...spectra.map((spectrum) => spectrum[found]!));
    return { hz: (found + offsetOfPeak(mean, found)) * this.stepHz, power };
  }

  /** The noise beside a tone some time ago, by its power in a window of so many seconds. */
  noiseNear(hz: number, windowSeconds: number, secondsAgo: number): number {
    const noise = noiseAt(this.heard(NOISE_SECONDS, secondsAgo), Math.round(hz / this.stepHz));
    return noise / this.stepHz / windowSeconds;
  }

  private heard(seconds: number, secondsAgo: number): readonly Float32Array[] {
    const end = Math.max(1, this.spectra.length - Math.round(secondsAgo * this.piecesPerSecond));
    return this.spectra.slice(Math.max(0, end - Math.round(seconds * this.piecesPerSecond)), end);
  }
}

function meanAt(spectra: readonly Float32Array[], step: number): number {
  let sum = 0;
  for (const spectrum of spectra) sum += spectrum[step] ?? 0;
  return Math.max(QUIETEST, sum / spectra.length);
}

/** How far the power strays from its mean, as a part of that. */
function changeAt(spectra: readonly Float32Array[], step: number): number {
  const mean = meanAt(spectra, step);
  return Math.sqrt(spectra.reduce((sum, spectrum) => sum + (spectrum[step]! / mean - 1) ** 2, 0) / spectra.length);
}

/** A radio's filter may end on one side of the tone, so only the fuller places count. */
function noiseAt(spectra: readonly Float32Array[], step: number): number {
  const beside = BESIDE.map((distance) => meanAt(spectra, step + distance)).sort((a, b) => a - b);
  return (beside.at(-2)! + beside.at(-1)!) / 2;
}

/** How far a tone lies beside the step where it is strongest. */
function offsetOfPeak(spectrum: Float32Array, peak: number): number {
  const [before, at, after] = [-1, 0, 1].map((offset) => Math.log(spectrum[peak + offset]!));
  const curve = before! - 2 * at! + after!;
  return curve === 0 ? 0 : (before! - after!) / (2 * curve);
}
