import { SlidingWindow } from './sliding-window';

/** Fits the shortest dots. Longer ones are heard in several pieces, which add up. */
export const MARK_WINDOW_SECONDS = 0.03;
const STEPS_PER_WINDOW = 6;
/** A tapered window lets this much more noise through than a plain one, and is so much shorter a piece of sound. */
const PIECES_PER_STEP = 1.5 / STEPS_PER_WINDOW;

/** Steps that are heard before one is judged: the signal's strength shows in what follows as well. */
const AHEAD = 50;
/** Steps after which a gap is told of though it goes on. */
const LONG_GAP = 50;

// How the idea of the signal's strength follows it at each step: quickly while the tone is on, slowly in gaps.
const RISE = 0.3;
const FALL = 0.15;
const FORGET = 0.008;
/** Of the signal's power: a tone that fades is still stronger. */
const GAP = 0.1;

/** In power. A weaker signal can't be read, and beside a stronger one other things than noise are heard in the gaps. */
const LEAST_SIGNAL_TO_NOISE = 8;
const MOST_SIGNAL_TO_NOISE = 60;

/** A time during which the tone rather seems to be on, or off. */
export interface Stretch {
  readonly seconds: number;
  /** The logarithm of how much more likely it is on: below zero where it seems to be off. */
  readonly evidence: number;
}

/** Tells when a tone is on. */
export class MorseMarks {
  secondsSinceOn = 0;

  private readonly rate: number;
  private readonly step: number;
  private readonly window: SlidingWindow;
  private readonly tell: (stretch: Stretch) => void;
  private cosines = new Float32Array();
  private sines = new Float32Array();
  /** Both by their power. */
  private signal: number;
  private noise = 0;
  private readonly ahead: number[] = [];
  private steps = 0;
  private evidence = 0;

  constructor(rate: number, signal: number, tell: (stretch: Stretch) => void) {
    this.rate = rate;
    this.step = Math.round((MARK_WINDOW_SECONDS * rate) / STEPS_PER_WINDOW);
    this.window = new SlidingWindow(STEPS_PER_WINDOW * this.step, this.step);
    this.signal = signal;
    this.tell = tell;
  }

  /** To be called before the first sound, and when the tone has moved. */
  tune(hz: number): void {
    const length = STEPS_PER_WINDOW * this.step;
    const tapered = (wave: (angle: number) => number) =>
      Float32Array.from({ length }, (_, i) => {
        const taper = (1 - Math.cos((2 * Math.PI * (i + 0.5)) / length)) / length;
        return taper * wave((2 * Math.PI * hz * i) / this.rate);
      });
    this.cosines = tapered(Math.cos);
    this.sines = tapered(Math.sin);
  }

  /** The noise is that beside the tone, by its power in a window of `MARK_WINDOW_SECONDS`. */
  push(block: Float32Array, noise: number): void {
    this.noise = noise;
    const { cosines, sines, ahead } = this;
    this.window.slide(block, (samples, start) => {
      let [a, b] = [0, 0];
      for (let i = 0; i < cosines.length; i++) {
        a += samples[start + i]! * cosines[i]!;
        b += samples[start + i]! * sines[i]!;
      }
      const power = a * a + b * b;
      const isOn = power > Math.max(this.signal / 4, LEAST_SIGNAL_TO_NOISE * this.noise);
      this.secondsSinceOn = isOn ? 0 : this.secondsSinceOn + this.step / this.rate;
      ahead.push(power);
      if (ahead.length > AHEAD) this.judge(ahead.shift()!);
    });
  }

  /** Judges what has been heard so far, though nothing follows. */
  end(): void {
    while (this.ahead.length > 0) this.judge(this.ahead.shift()!);
    this.finishStretch();
  }

  private judge(power: number): void {
    this.signal = follow(this.signal, power);
    const strongest = Math.max(this.signal, this.ahead.reduceRight(follow, 0));
    const noise = Math.max(this.noise, strongest / MOST_SIGNAL_TO_NOISE);
    const signalToNoise = Math.max(strongest / noise, LEAST_SIGNAL_TO_NOISE);
    // The strength of a steady tone in noise is spread as Rice found, that of noise alone as Rayleigh did.
    const evidence = (logBessel(2 * Math.sqrt((signalToNoise * power) / noise)) - signalToNoise) * PIECES_PER_STEP;
    const isOtherThanBefore = evidence > 0 !== this.evidence > 0;
    if (isOtherThanBefore || (evidence <= 0 && this.steps >= LONG_GAP)) this.finishStretch();
    this.evidence += evidence;
    this.steps++;
  }

  private finishStretch(): void {
    if (this.steps > 0) this.tell({ seconds: (this.steps * this.step) / this.rate, evidence: this.evidence });
    this.steps = 0;
    this.evidence = 0;
  }
}

function follow(signal: number, power: number): number {
  if (power > signal) return signal + RISE * (power - signal);
  return power > GAP * signal ? signal + FALL * (power - signal) : signal * (1 - FORGET);
}

/** The logarithm of the modified Bessel function of order zero, as Abramowitz and Stegun approximate it. */
function logBessel(x: number): number {
  if (x >= 3.75) return x - Math.log(2 * Math.PI * x) / 2;
  const t = (x / 3.75) ** 2;
  const series = [3.5156229, 3.0899424, 1.2067492, 0.2659732, 0.0360768, 0.0045813];
  return Math.log(1 + t * series.reduceRight((sum, factor) => factor + t * sum, 0));
}
