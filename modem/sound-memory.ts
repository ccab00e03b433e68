/** Samples a second: as many as tones up to 3 kHz need, and a recording of them. */
export const MEMORY_RATE = 12_000;

/** The sound of the last minutes as 16-bit samples, each under its number since the first one. */
export class SoundMemory {
  /** The number of the next sample. */
  end = 0;
  private samples = new Int16Array(1 << 16);
  /** The number of the first sample that is still there. */
  private first = 0;

  /** Samples from -1 to 1. */
  push(sound: Float32Array): void {
    if (this.end - this.first + sound.length > this.samples.length) {
      const longer = new Int16Array(2 * (this.end - this.first + sound.length));
      longer.set(this.samples.subarray(0, this.end - this.first));
      this.samples = longer;
    }
    let at = this.end - this.first;
    for (const sample of sound) {
      this.samples[at++] = sample >= 1 ? 32_767 : sample <= -1 ? -32_768 : Math.round(sample * 32_767);
    }
    this.end += sound.length;
  }

  /** What lies before the first sample or after the last one is silence. Holds until the next sound comes. */
  read(from: number, to: number): Int16Array {
    if (from >= this.first && to <= this.end) return this.samples.subarray(from - this.first, to - this.first);
    const sound = new Int16Array(to - from);
    const [start, stop] = [Math.max(from, this.first), Math.min(to, this.end)];
    if (start < stop) sound.set(this.samples.subarray(start - this.first, stop - this.first), start - from);
    return sound;
  }

  /** Moving the rest is dear, so it waits until there is much to forget. */
  forgetBefore(number: number): void {
    const forgotten = Math.min(number, this.end) - this.first;
    if (forgotten < this.samples.length / 2) return;
    this.samples.copyWithin(0, forgotten, this.end - this.first);
    this.first += forgotten;
  }
}
