import { Decimator } from './decimator';
import { type HeardFrame, Slicer } from './slicer';
import { ToneDetector } from './tone-detector';
import { type ModemMode, TONES } from './tones';

export interface ReceiverOptions {
  readonly mode: ModemMode;
  readonly sampleRate: number;
  /** Tries harder on damaged packets, at some more work for the computer. */
  readonly maximumEffort: boolean;
  /** A frame without its check sequence. */
  readonly onFrame: (frame: Uint8Array) => void;
}

/** As few samples for each bit as still show where the tone changes. */
const SAMPLES_PER_BIT = 9;

/** How much a slicer favours one tone. Radios that shape their sound otherwise than expected weaken the other. */
const BIASES = { balanced: [1], maximum: [1, 0.7, 1.4] } as const;

/** How fast the idea of a tone's strength follows a stronger and a weaker one, for each bit that passes. */
const ATTACK = 0.5;
const DECAY = 0.005;
const QUIETEST = 1e-5;

/** Whoever reads the same packet sees it begin within so many bits. */
const SAME_PACKET_BITS = 8;

/** Packets out of sound. */
export class Receiver {
  framesDecoded = 0;
  /** Frames that every slicer heard damaged. */
  framesDamaged = 0;
  /** Frames that arrived damaged, and that FX.25 has put right. */
  framesCorrected = 0;
  /** Of the sound as it comes in: 1 is as loud as a sound card can hear. */
  level = 0;

  private readonly options: ReceiverOptions;
  private readonly decimator: Decimator;
  private readonly tones: ToneDetector;
  private readonly slicers: readonly Slicer[];
  private readonly biases: readonly number[];
  private readonly bitsPerSample: number;
  private mark = QUIETEST;
  private space = QUIETEST;

  /** In bits since the receiver was made. */
  private now = 0;
  /** The frames that have just ended. */
  private recent: readonly RecentFrame[] = [];

  constructor(options: ReceiverOptions) {
    this.options = options;
    const tones = TONES[options.mode];
    const factor = Math.max(1, Math.floor(options.sampleRate / lowestRate(options.mode)));
    this.decimator = new Decimator(options.sampleRate, factor);
    this.tones = new ToneDetector(tones, this.decimator.rate);
    this.bitsPerSample = tones.baud / this.decimator.rate;
    this.biases = BIASES[options.maximumEffort ? 'maximum' : 'balanced'];
    this.slicers = this.biases.map(() => new Slicer(this.bitsPerSample));
  }

  /** Whether somebody sends packets. */
  get hearsSignal(): boolean {
    return this.slicers[0]!.hearsSignal;
  }

  /** Samples from -1 to 1. */
  push(block: Float32Array): void {
    if (block.length === 0) return;
    const power = block.reduce((sum, sample) => sum + sample * sample, 0) / block.length;
    this.level += (Math.sqrt(power) - this.level) * Math.min(1, (10 * block.length) / this.options.sampleRate);
    const attack = ATTACK * this.bitsPerSample;
    const decay = DECAY * this.bitsPerSample;
    this.tones.push(this.decimator.push(block), (mark, space) => {
      this.now += this.bitsPerSample;
      this.mark = Math.max(QUIETEST, this.mark + (mark - this.mark) * (mark > this.mark ? attack : decay));
      this.space = Math.max(QUIETEST, this.space + (space - this.space) * (space > this.space ? attack : decay));
      for (let i = 0; i < this.slicers.length; i++) {
        const slicer = this.slicers[i]!;
        const frame = slicer.push((mark / this.mark) * this.biases[i]! - space / this.space);
        if (frame && (frame.isIntact || slicer.hearsSignal)) this.hear(frame);
      }
    });
    this.settle();
  }

  private hear({ age, ...frame }: HeardFrame): void {
    const beganAt = this.now - age;
    const twin = this.recent.find((other) => Math.abs(other.beganAt - beganAt) <= SAME_PACKET_BITS);
    if (twin && (twin.isIntact || !frame.isIntact)) return;
    // What stands behind the frame in its block is no frame, though it may look like a damaged one.
    const others = this.recent.filter((other) => other.isIntact || other.beganAt < beganAt - SAME_PACKET_BITS);
    this.recent = [
      ...(frame.isIntact ? others : this.recent),
      { isIntact: frame.isIntact, beganAt, endedAt: this.now },
    ];
    if (!frame.isIntact) return;
    this.framesDecoded++;
    if (frame.isCorrected) this.framesCorrected++;
    this.options.onFrame(frame.bytes.slice(0, -2));
  }

  /** What no slicer has read by now is damaged. */
  private settle(): void {
    if (this.recent.length === 0 || this.slicers.some(({ isInBlock }) => isInBlock)) return;
    const isOver = ({ endedAt }: RecentFrame) => this.now - endedAt > SAME_PACKET_BITS;
    this.framesDamaged += this.recent.filter((frame) => !frame.isIntact && isOver(frame)).length;
    this.recent = this.recent.filter((frame) => !isOver(frame));
  }
}

/** Times in bits since the receiver was made. */
interface RecentFrame {
  readonly isIntact: boolean;
  readonly beganAt: number;
  readonly endedAt: number;
}

function lowestRate(mode: ModemMode): number {
  const { baud, mark, space } = TONES[mode];
  return Math.max(baud * SAMPLES_PER_BIT, 3 * Math.max(mark, space));
}
