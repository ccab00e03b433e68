import { MEMORY_RATE } from './sound-memory';
import { SYNC_HZ } from './sstv-mode';

export const SAMPLES_PER_MS = MEMORY_RATE / 1000;

const LOWEST_HZ = 1000;
const STEP_HZ = 50;
const TONES = 28;
/** Every one of the tones repeats after so many samples. */
const PERIOD = MEMORY_RATE / STEP_HZ;

/** How far off tune, in Hz, a signal is looked for: on single sideband it is as high as the operators' dials say. */
export const OFFSETS: readonly number[] = [-100, -50, 0, 50, 100];

/** Long enough to tell 1100, 1200 and 1300 Hz apart. */
const LONG_MS = 10;
/** As long as the shortest sync pulse. */
const SHORT_MS = 5;
const SYNC_TONES = OFFSETS.map((offset) => toneNumber(SYNC_HZ + offset));

const KEPT_MS = 1 << 14;
const KEPT_TONES_MS = 1 << 10;

/** How much of the sound each of many tones was, for every one of the last milliseconds. */
export class ToneHistory {
  /** In milliseconds since the first sample. */
  now = 0;
  private readonly wave = Float32Array.from({ length: PERIOD }, (_, i) => Math.cos((2 * Math.PI * i) / PERIOD));
  /** The last milliseconds by themselves: real and imaginary part of each tone, then the power of the sound. */
  private readonly pieces = Array.from({ length: LONG_MS }, () => new Float64Array(2 * TONES + 1));
  private readonly long = new Float64Array(2 * TONES + 1);
  private readonly short = new Float64Array(2 * TONES + 1);
  private readonly tones = new Float32Array(KEPT_TONES_MS * TONES);
  private readonly syncs = new Float32Array(KEPT_MS);

  /** One millisecond of sound. */
  push(sound: Int16Array): void {
    const piece = this.pieces[this.now % LONG_MS]!;
    const beforeShort = this.pieces[(this.now + LONG_MS - SHORT_MS) % LONG_MS]!;
    for (let i = 0; i < piece.length; i++) {
      this.long[i]! -= piece[i]!;
      this.short[i]! -= beforeShort[i]!;
    }
    this.measure(sound, piece);
    for (let i = 0; i < piece.length; i++) {
      this.long[i]! += piece[i]!;
      this.short[i]! += piece[i]!;
    }
    this.now++;
    const row = (this.now % KEPT_TONES_MS) * TONES;
    for (let tone = 0; tone < TONES; tone++) this.tones[row + tone] = shareIn(this.long, tone, LONG_MS);
    this.syncs[this.now % KEPT_MS] = Math.max(...SYNC_TONES.map((tone) => shareIn(this.short, tone, SHORT_MS)));
  }

  /** The share of a tone in the 10 ms before a moment of the last second, from 0 to 1. */
  toneBefore(ms: number, hz: number): number {
    return this.tones[(ms % KEPT_TONES_MS) * TONES + toneNumber(hz)]!;
  }

  /** How much the 5 ms before a moment were like a sync pulse, from 0 to 1. */
  syncBefore(ms: number): number {
    return ms <= this.now - KEPT_MS || ms <= 0 ? 0 : this.syncs[ms % KEPT_MS]!;
  }

  private measure(sound: Int16Array, piece: Float64Array): void {
    const start = (this.now * SAMPLES_PER_MS) % PERIOD;
    const { wave } = this;
    for (let tone = 0; tone < TONES; tone++) {
      const step = LOWEST_HZ / STEP_HZ + tone;
      let [real, imaginary] = [0, 0];
      for (let i = 0, angle = (start * step) % PERIOD; i < SAMPLES_PER_MS; i++) {
        real += sound[i]! * wave[angle]!;
        imaginary += sound[i]! * wave[(angle + PERIOD / 4) % PERIOD]!;
        angle = (angle + step) % PERIOD;
      }
      piece[2 * tone] = real;
      piece[2 * tone + 1] = imaginary;
    }
    let power = 0;
    for (const sample of sound) power += sample * sample;
    piece[2 * TONES] = power;
  }
}

function toneNumber(hz: number): number {
  return (hz - LOWEST_HZ) / STEP_HZ;
}

function shareIn(sums: Float64Array, tone: number, ms: number): number {
  const [real, imaginary, power] = [sums[2 * tone]!, sums[2 * tone + 1]!, sums[2 * TONES]!];
  // Digital silence is no tone, whatever rounding leaves of it.
  return power < ms * SAMPLES_PER_MS ? 0 : (2 * (real * real + imaginary * imaginary)) / (ms * SAMPLES_PER_MS * power);
}
