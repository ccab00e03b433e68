import { Decimator } from './decimator';
import type { HeardFrame } from './frame-reader';
import { HighPass } from './high-pass';
import { levelAfter } from './sound-level';
import { ToneReader } from './tone-reader';
import { DECISION_DELAY } from './tone-sequence';
import { type ModemMode, TONES } from './tones';

interface ReceiverOptions {
  readonly mode: ModemMode;
  readonly sampleRate: number;
  /** Tries harder on damaged packets, at some more work for the computer. */
  readonly maximumEffort: boolean;
  /** A frame without its check sequence. */
  readonly onFrame: (frame: Uint8Array) => void;
}

/** As few samples for each bit as still show where the tone changes. */
const SAMPLES_PER_BIT = 9;

/** Below lie the hum of the mains, subtones, and the offset that many sound cards have. */
const LOWEST_HZ = 400;

/** With how much trust in the phase tones are told apart, as `ToneSequence` has it. */
const PHASE_LESSONS = { balanced: [0.15], maximum: [0.15, 0.45] } as const;

/** How far off its tones, in Hz, a signal is looked for: on single sideband it is as high as the operators' dials say. */
const OFFSETS: Readonly<Record<ModemMode, readonly number[]>> = {
  vhf1200: [0],
  hf300: [0, -50, 50, -100, 100, -150, 150],
};

/** Whoever reads the same packet sees it begin within so many bits. */
const SAME_PACKET_BITS = 8;

/** Packets out of sound. */
export class Receiver {
  framesDecoded = 0;
  /** Frames that nobody has read undamaged. */
  framesDamaged = 0;
  /** Frames that arrived damaged: those that FX.25 has put right, and those whose one wrong decision was found. */
  framesCorrected = 0;
  framesRepaired = 0;
  /** How much too high, in Hz, the last packet was; null before the first. */
  lastOffset: number | null = null;
  /** Of the sound as it comes in: 1 is as loud as a sound card can hear. */
  level = 0;

  private readonly options: ReceiverOptions;
  private readonly decimator: Decimator;
  private readonly highPass: HighPass;
  private readonly readers: readonly (readonly [offset: number, reader: ToneReader])[];
  private readonly bitsPerSample: number;
  /** In bits since the receiver was made. */
  private now = 0;
  /** The frames that have just ended. */
  private recent: readonly RecentFrame[] = [];

  constructor(options: ReceiverOptions) {
    this.options = options;
    const { mode, sampleRate, maximumEffort } = options;
    const tones = TONES[mode];
    const lowestRate = Math.max(tones.baud * SAMPLES_PER_BIT, 3 * Math.max(tones.mark, tones.space));
    this.decimator = new Decimator(sampleRate, Math.max(1, Math.floor(sampleRate / lowestRate)));
    this.highPass = new HighPass(LOWEST_HZ, this.decimator.rate);
    this.bitsPerSample = tones.baud / sampleRate;
    this.readers = OFFSETS[mode].map((offset) => {
      const moved = { ...tones, mark: tones.mark + offset, space: tones.space + offset };
      const phaseLessons = PHASE_LESSONS[maximumEffort ? 'maximum' : 'balanced'];
      return [offset, new ToneReader(moved, this.decimator.rate, phaseLessons, maximumEffort)];
    });
  }

  /** Whether somebody sends packets. */
  get hearsSignal(): boolean {
    return this.readers.some(([, reader]) => reader.hearsSignal);
  }

  /** Samples from -1 to 1. */
  push(block: Float32Array): void {
    if (block.length === 0) return;
    this.level = levelAfter(this.level, block, this.options.sampleRate);
    const sound = this.highPass.push(this.decimator.push(block));
    for (const [offset, reader] of this.readers) {
      reader.push(sound, (frame, now) => this.hear(frame, now, offset));
    }
    this.now += block.length * this.bitsPerSample;
    this.settle();
  }

  private hear({ age, state, bytes }: HeardFrame, now: number, offset: number): void {
    const beganAt = now - age;
    const twin = this.recent.find((other) => Math.abs(other.beganAt - beganAt) <= SAME_PACKET_BITS);
    const isSure = state === 'intact' || state === 'corrected';
    if (twin?.isSure) {
      if (isSure) twin.offsets.push(offset);
      return;
    }
    // Another reader may still hear for certain what this one has guessed.
    if (!isSure && twin && (bytes === null || twin.repaired)) return;
    const frame = { isSure, repaired: isSure ? null : bytes, beganAt, endedAt: now, offsets: [offset] };
    // What stands behind a frame in its block is no frame, though it may look like a damaged one.
    const isInside = (other: RecentFrame) => !other.isSure && other.beganAt > beganAt && other.endedAt <= now;
    this.recent = [...this.recent.filter((other) => other !== twin && !(isSure && isInside(other))), frame];
    if (!isSure || bytes === null) return;
    if (state === 'corrected') this.framesCorrected++;
    this.deliver(bytes);
  }

  /** Decides about the frames that all readers have had their turn at. */
  private settle(): void {
    if (this.recent.length === 0 || this.readers.some(([, reader]) => reader.isInBlock)) return;
    const isOver = ({ endedAt }: RecentFrame) => this.now - endedAt > SAME_PACKET_BITS + DECISION_DELAY;
    for (const { isSure, repaired, offsets } of this.recent.filter(isOver)) {
      if (isSure) {
        this.lastOffset = offsets.reduce((sum, offset) => sum + offset, 0) / offsets.length;
      } else if (repaired) {
        this.framesRepaired++;
        this.deliver(repaired);
      } else {
        this.framesDamaged++;
      }
    }
    this.recent = this.recent.filter((frame) => !isOver(frame));
  }

  private deliver(bytes: Uint8Array): void {
    this.framesDecoded++;
    this.options.onFrame(bytes.slice(0, -2));
  }
}

/** Times in bits since the receiver was made. */
interface RecentFrame {
  readonly isSure: boolean;
  readonly repaired: Uint8Array | null;
  readonly beganAt: number;
  readonly endedAt: number;
  /** Of those who have read it. */
  readonly offsets: number[];
}
