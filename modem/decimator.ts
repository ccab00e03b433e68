import { SlidingWindow } from './sliding-window';

/** Fewer samples a second, without what the lower rate can't carry. */
export class Decimator {
  readonly rate: number;
  private readonly factor: number;
  private readonly taps: Float32Array;
  private readonly window: SlidingWindow;

  constructor(inputRate: number, factor: number) {
    this.rate = inputRate / factor;
    this.factor = factor;
    this.taps = factor === 1 ? Float32Array.of(1) : lowPass(factor);
    this.window = new SlidingWindow(this.taps.length, factor);
  }

  push(block: Float32Array): Float32Array {
    const { taps } = this;
    const output = new Float32Array(Math.ceil(block.length / this.factor));
    let length = 0;
    this.window.slide(block, (samples, start) => {
      let sum = 0;
      for (let i = 0; i < taps.length; i++) sum += taps[i]! * samples[start + i]!;
      output[length++] = sum;
    });
    return output.subarray(0, length);
  }
}

/** A sinc under a Hann window, which passes four fifths of what the lower rate can carry. */
function lowPass(factor: number): Float32Array {
  const length = 8 * factor + 1;
  const middle = (length - 1) / 2;
  const taps = Float32Array.from({ length }, (_, i) => {
    const x = (0.8 * Math.PI * (i - middle)) / factor;
    const sinc = x === 0 ? 1 : Math.sin(x) / x;
    return sinc * (0.5 + 0.5 * Math.cos((Math.PI * (i - middle)) / (middle + 1)));
  });
  const sum = taps.reduce((total, tap) => total + tap, 0);
  return taps.map((tap) => tap / sum);
}
