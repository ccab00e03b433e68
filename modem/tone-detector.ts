import { SlidingWindow } from './sliding-window';
import type { Tones } from './tones';

/** How many bits long the sound is that decides between the tones. Longer hears less noise, but also the next bits. */
const WINDOW_BITS = 1.4;
/** How far the window falls towards its ends: all the way it would hear one tone in the other. */
const TAPER = 0.2;

/** How strong each of the two tones is at every moment. */
export class ToneDetector {
  readonly length: number;
  private readonly window: SlidingWindow;
  private readonly mark: readonly [Float32Array, Float32Array];
  private readonly space: readonly [Float32Array, Float32Array];

  constructor({ baud, mark, space }: Tones, rate: number) {
    this.length = Math.round((WINDOW_BITS * rate) / baud);
    this.window = new SlidingWindow(this.length, 1);
    this.mark = this.tapsFor(mark / rate);
    this.space = this.tapsFor(space / rate);
  }

  push(block: Float32Array, tell: (mark: number, space: number, samples: Float32Array, start: number) => void): void {
    const { length } = this;
    const [markCos, markSin] = this.mark;
    const [spaceCos, spaceSin] = this.space;
    this.window.slide(block, (samples, start) => {
      let a = 0;
      let b = 0;
      let c = 0;
      let d = 0;
      for (let i = 0; i < length; i++) {
        const sample = samples[start + i]!;
        a += sample * markCos[i]!;
        b += sample * markSin[i]!;
        c += sample * spaceCos[i]!;
        d += sample * spaceSin[i]!;
      }
      tell(Math.sqrt(a * a + b * b), Math.sqrt(c * c + d * d), samples, start);
    });
  }

  private tapsFor(frequency: number): readonly [Float32Array, Float32Array] {
    const { length } = this;
    const taps = (wave: (angle: number) => number) =>
      Float32Array.from({ length }, (_, i) => {
        const window = 1 - TAPER - TAPER * Math.cos((2 * Math.PI * (i + 0.5)) / length);
        return (window * wave(2 * Math.PI * frequency * i) * 2) / length;
      });
    return [taps(Math.cos), taps(Math.sin)];
  }
}
