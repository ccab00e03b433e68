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

/**
 * How far off its tones, in Hz, a signal is looked for: on single sideband it is as high as the operators' dials say. A reader's
 * filters hear 25 Hz beside its tones nearly as well, but a sequence finds a weak signal only within some 10 Hz.
 */
const OFFSETS = {
  vhf1200: { readers: [0], sequences: [0] },
  hf300: { readers: [-100, -50, 0, 50, 100], sequences: [-16, 0, 16] },
} as const;

/** Whoever reads the same packet sees it begin within so many bits. */
const SAME_PACKET_BITS = 8;
/** After that, all readers have told what they have heard. */
const READERS_DIFFER_BITS = SAME_PACKET_BITS + DECISION_DELAY;
/** Hardly any packet is longer. */
const USUAL_PACKET_BITS = 3000;

/** Packets out of sound. */
export class Receiver {
  framesDecoded = 0;
  /** Frames that nobody has read undamaged. */
  framesDamaged = 0;
  /** Frames that arrived damaged: those that FX.25 has put right, and those whose one wrong decision was found. */
  framesCorrected = 0;
  framesRepaired = 0;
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
  private last: RecentFrame | null = null;

  constructor(options: ReceiverOptions) {
    this.options = options;
    const { mode, sampleRate, maximumEffort } = options;
    const tones = TONES[mode];
    const lowestRate = Math.max(tones.baud * SAMPLES_PER_BIT, 3 * Math.max(tones.mark, tones.space));
    this.decimator = new Decimator(sampleRate, Math.max(1, Math.floor(sampleRate / lowestRate)));
    this.highPass = new HighPass(LOWEST_HZ, this.decimator.rate);
    this.bitsPerSample = tones.baud / sampleRate;
    this.readers = OFFSETS[mode].readers.map((offset) => {
      const reader = new ToneReader({
        tones: { ...tones, mark: tones.mark + offset, space: tones.space + offset },
        rate: this.decimator.rate,
        phaseLessons: PHASE_LESSONS[maximumEffort ? 'maximum' : 'balanced'],
        offsets: OFFSETS[mode].sequences,
        repairs: maximumEffort,
      });
      return [offset, reader];
    });
  }

  /** Whether somebody sends packets. */
  get hearsSignal(): boolean {
    return this.readers.some(([, reader]) => reader.hearsSignal);
  }

  /** How much too high, in Hz, the last packet was; null before the first. */
  get lastOffset(): number | null {
    return this.last && this.last.offsets.reduce((sum, offset) => sum + offset, 0) / this.last.offsets.length;
  }

  /** Samples from -1 to 1. */
  push(block: Float32Array): void {
    if (block.length === 0) return;
    this.level = levelAfter(this.level, block, this.options.sampleRate);
    const sound = this.highPass.push(this.decimator.push(block));
    for (const [offset, reader] of this.readers) {
      reader.push(sound, (frame, now, beside) => this.hear(frame, now, offset + beside));
    }
    this.now += block.length * this.bitsPerSample;
    this.settle();
  }

  private hear({ age, state, bytes }: HeardFrame, now: number, offset: number): void {
    const isRead = state === 'intact' || state === 'corrected';
    const frame: RecentFrame = { isRead, bytes, beganAt: now - age, endedAt: now, offsets: [offset] };
    const others = this.recent.filter((other) => isSamePacket(frame, other));
    const read = others.find((other) => other.isRead);
    if (read) {
      if (isRead) read.offsets.push(offset);
    } else if (isRead || others.every((other) => bytes && !other.bytes)) {
      // What is known for certain is better than a guess, and a guess is better than nothing.
      this.recent = [...this.recent.filter((other) => !others.includes(other)), frame];
      if (state === 'corrected') this.framesCorrected++;
      if (isRead) this.deliver(frame);
    }
  }

  /** Decides about the frames that all readers have had their turn at. */
  private settle(): void {
    if (this.recent.length === 0 || this.readers.some(([, reader]) => reader.isInBlock)) return;
    const endedBefore = (bits: number) => (frame: RecentFrame) => this.now - frame.endedAt > bits;
    // Another reader may still have heard for certain what one has guessed.
    for (const guess of this.recent.filter(endedBefore(READERS_DIFFER_BITS))) {
      if (guess.isRead || !guess.bytes) continue;
      guess.isRead = true;
      this.framesRepaired++;
      this.deliver(guess);
    }
    // A damaged one may still turn out to be a piece of a packet that goes on.
    const isOver = endedBefore(this.hearsSignal ? USUAL_PACKET_BITS : READERS_DIFFER_BITS);
    this.framesDamaged += this.recent.filter((frame) => !frame.isRead && isOver(frame)).length;
    this.recent = this.recent.filter((frame) => !isOver(frame));
  }

  private deliver(frame: RecentFrame): void {
    this.last = frame;
    this.framesDecoded++;
    this.options.onFrame(frame.bytes!.slice(0, -2));
  }
}

/** Times in bits since the receiver was made. */
interface RecentFrame {
  /** For certain, or else it is a guess, or damaged and without bytes. */
  isRead: boolean;
  readonly bytes: Uint8Array | null;
  readonly beganAt: number;
  readonly endedAt: number;
  /** Of those who have read it. */
  readonly offsets: number[];
}

/** Two packets can be read at once on short wave, but what is damaged while one is read is a piece of that one. */
function isSamePacket(one: RecentFrame, other: RecentFrame): boolean {
  if (one.isRead && other.isRead) return Math.abs(one.beganAt - other.beganAt) <= SAME_PACKET_BITS;
  const together = Math.min(one.endedAt, other.endedAt) - Math.max(one.beganAt, other.beganAt);
  return together > 2 * SAME_PACKET_BITS;
}
