/** Hands out every window over a stream of samples, however it is cut into blocks. */
export class SlidingWindow {
  private readonly length: number;
  private readonly step: number;
  private rest = new Float32Array(0);

  constructor(length: number, step: number) {
    this.length = length;
    this.step = step;
  }

  /** Calls `visit` with the samples and the place where each window begins. */
  slide(block: Float32Array, visit: (samples: Float32Array, start: number) => void): void {
    const samples = new Float32Array(this.rest.length + block.length);
    samples.set(this.rest);
    samples.set(block, this.rest.length);
    let start = 0;
    for (; start + this.length <= samples.length; start += this.step) visit(samples, start);
    this.rest = samples.slice(start);
  }
}
