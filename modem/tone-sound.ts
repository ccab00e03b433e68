import { AMPLITUDE } from './modulator';

/** One tone after another without a jump of phase between them, each as long as it says to a fraction of a sample. */
export class ToneSound {
  private readonly samplesPerMs: number;
  private readonly stepPerHz: number;
  private readonly offset: number;
  private sound = new Int16Array(4096);
  private length = 0;
  private phase = 0;
  /** How far off the next sample is, in samples. */
  private ahead = 0;

  /** `offset` moves all tones, in Hz. */
  constructor(sampleRate: number, offset = 0) {
    this.samplesPerMs = sampleRate / 1000;
    this.stepPerHz = (2 * Math.PI) / sampleRate;
    this.offset = offset;
  }

  add(hz: number, ms: number): void {
    const step = (hz + this.offset) * this.stepPerHz;
    let left = ms * this.samplesPerMs;
    for (; left >= this.ahead; this.ahead = 1) {
      left -= this.ahead;
      this.phase += step * this.ahead;
      this.write(Math.round(Math.sin(this.phase) * AMPLITUDE * 32_767));
    }
    this.ahead -= left;
    this.phase = (this.phase + step * left) % (2 * Math.PI);
  }

  /** What has been added since the last time. */
  take(): Int16Array<ArrayBuffer> {
    const taken = this.sound.slice(0, this.length);
    this.length = 0;
    return taken;
  }

  private write(sample: number): void {
    if (this.length === this.sound.length) {
      const longer = new Int16Array(2 * this.length);
      longer.set(this.sound);
      this.sound = longer;
    }
    this.sound[this.length++] = sample;
  }
}
