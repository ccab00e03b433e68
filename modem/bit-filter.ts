import type { Tones } from './tones';

const FULL_TURN = 2 * Math.PI;

/** What was heard of both tones in one bit, mark first. */
export interface HeardBit {
  readonly strengths: readonly [mark: number, space: number];
  /** In radians, and as if the tone had gone on since the first sample: a tone that goes on keeps its phase. */
  readonly phases: readonly [mark: number, space: number];
  /** How much lower such a phase is behind the beginning of this bit if mark has changed to space there. */
  readonly jump: number;
}

/** Hears each tone for just as long as a bit lasts: a matched filter, which lets through the least noise there can be. */
export class BitFilter {
  private readonly samplesPerBit: number;
  private readonly mark: ToneFilter;
  private readonly space: ToneFilter;

  constructor({ baud, mark, space }: Tones, rate: number) {
    this.samplesPerBit = rate / baud;
    const filterFor = (hz: number) => new ToneFilter((2 * Math.PI * hz) / rate, Math.round(this.samplesPerBit));
    this.mark = filterFor(mark);
    this.space = filterFor(space);
  }

  /** Hears the bit whose middle is so many samples behind `start`, which is the sample of that number since the first. */
  hear(samples: Float32Array, start: number, number: number, middle: number): HeardBit {
    const first = Math.round(middle - (this.mark.length - 1) / 2);
    const [mark, space] = [this.mark, this.space].map((tone) => tone.hear(samples, start + first, number + first));
    const edge = number + middle - this.samplesPerBit / 2;
    return {
      strengths: [mark!.strength, space!.strength],
      phases: [mark!.phase, space!.phase],
      jump: ((this.space.radians - this.mark.radians) * edge) % FULL_TURN,
    };
  }
}

class ToneFilter {
  /** In a sample. */
  readonly radians: number;
  readonly length: number;
  private readonly cosines: Float32Array;
  private readonly sines: Float32Array;

  constructor(radians: number, length: number) {
    this.radians = radians;
    this.length = length;
    this.cosines = Float32Array.from({ length }, (_, i) => (2 / length) * Math.cos(radians * i));
    this.sines = Float32Array.from({ length }, (_, i) => (2 / length) * Math.sin(radians * i));
  }

  hear(samples: Float32Array, start: number, number: number): { readonly strength: number; readonly phase: number } {
    let real = 0;
    let imaginary = 0;
    for (let i = 0; i < this.length; i++) {
      real += samples[start + i]! * this.cosines[i]!;
      imaginary -= samples[start + i]! * this.sines[i]!;
    }
    return {
      strength: Math.hypot(real, imaginary),
      phase: Math.atan2(imaginary, real) - ((this.radians * number) % FULL_TURN),
    };
  }
}
