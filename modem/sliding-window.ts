/** Hands out every window over a stream of samples, however it is cut into blocks. */
export class SlidingWindow {
  private readonly length: number;
  private readonly step: number;
  /** Used again for every block: a new one each time would cost more than most of what is done with the samples. */
  private samples = new Float32Array(1024);
  /** How many of them are left from the blocks before. */
  private left = 0;

  constructor(length: number, step: number) {
    this.length = length;
    this.step = step;
  }

  /** Calls `visit` with the samples and the place where each window begins. They hold until the next block. */
  slide(block: Float32Array, visit: (samples: Float32Array, start: number) => void): void {
    const end = this.left + block.length;
    if (end > this.samples.length) {
      const longer = new Float32Array(2 * end);
      longer.set(this.samples.subarray(0, this.left));
      this.samples = longer;
    }
    this.samples.set(block, this.left);
    let start = 0;
    for (; start + this.length <= end; start += this.step) visit(this.samples, start);
    this.samples.copyWithin(0, start, end);
    this.left = end - start;
  }
}
