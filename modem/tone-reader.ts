import { type HeardFrame, Slicer } from './slicer';
import { ToneDetector } from './tone-detector';
import type { Tones } from './tones';

/** How fast the idea of a tone's strength follows a stronger and a weaker one, for each bit that passes. */
const ATTACK = 0.5;
const DECAY = 0.005;
const QUIETEST = 1e-5;

/** Reads frames from one pair of tones, with several slicers at once. */
export class ToneReader {
  private readonly detector: ToneDetector;
  private readonly biases: readonly number[];
  private readonly slicers: readonly Slicer[];
  private readonly bitsPerSample: number;
  private mark = QUIETEST;
  private space = QUIETEST;
  /** In bits since the reader was made. */
  private now = 0;

  /** A bias makes a slicer favour one tone. */
  constructor(tones: Tones, rate: number, biases: readonly number[], repairs: boolean) {
    this.detector = new ToneDetector(tones, rate);
    this.bitsPerSample = tones.baud / rate;
    this.biases = biases;
    this.slicers = biases.map(() => new Slicer(this.bitsPerSample, repairs));
  }

  get hearsSignal(): boolean {
    return this.slicers[0]!.hearsSignal;
  }

  get isInBlock(): boolean {
    return this.slicers.some((slicer) => slicer.isInBlock);
  }

  /** Tells of every frame, with the time when it ended. */
  push(block: Float32Array, tell: (frame: HeardFrame, now: number) => void): void {
    const { biases, bitsPerSample, slicers } = this;
    const attack = ATTACK * bitsPerSample;
    const decay = DECAY * bitsPerSample;
    this.detector.push(block, (mark, space) => {
      this.now += bitsPerSample;
      this.mark = Math.max(QUIETEST, this.mark + (mark - this.mark) * (mark > this.mark ? attack : decay));
      this.space = Math.max(QUIETEST, this.space + (space - this.space) * (space > this.space ? attack : decay));
      for (let i = 0; i < slicers.length; i++) {
        const frame = slicers[i]!.push((mark / this.mark) * biases[i]! - space / this.space);
        if (frame) tell(frame, this.now);
      }
    });
  }
}
