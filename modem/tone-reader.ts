import { BitClock } from './bit-clock';
import { BitFilter } from './bit-filter';
import { FrameReader, type HeardFrame } from './frame-reader';
import { ToneDetector } from './tone-detector';
import { DECISION_DELAY, ToneSequence } from './tone-sequence';
import type { Tones } from './tones';

/** How fast the idea of a tone's strength follows a stronger and a weaker one, for each bit that passes. */
const ATTACK = 0.5;
const DECAY = 0.005;
const QUIETEST = 1e-5;

/** Reads frames from one pair of tones, in several ways at once. */
export class ToneReader {
  private readonly detector: ToneDetector;
  private readonly filter: BitFilter;
  private readonly clock: BitClock;
  /** Reads each bit by itself, for senders whose wave doesn't run on from bit to bit. */
  private readonly plain: FrameReader;
  private readonly sequences: readonly (readonly [ToneSequence, FrameReader])[];
  private readonly bitsPerSample: number;
  private mark = QUIETEST;
  private space = QUIETEST;
  /** Above 0 while mark is the stronger tone. */
  private level = 0;
  private samples = 0;

  /** A `ToneSequence` is made for each of the lessons. */
  constructor(tones: Tones, rate: number, phaseLessons: readonly number[], repairs: boolean) {
    this.detector = new ToneDetector(tones, rate);
    this.filter = new BitFilter(tones, rate);
    this.bitsPerSample = tones.baud / rate;
    this.clock = new BitClock(this.bitsPerSample);
    this.plain = new FrameReader(repairs);
    this.sequences = phaseLessons.map((lesson) => [new ToneSequence(lesson), new FrameReader(repairs)]);
  }

  get hearsSignal(): boolean {
    return this.clock.isLocked;
  }

  get isInBlock(): boolean {
    return this.plain.isInBlock || this.sequences.some(([, frames]) => frames.isInBlock);
  }

  /** Tells of every frame, with the time when it ended, in bits since the reader was made. */
  push(block: Float32Array, tell: (frame: HeardFrame, now: number) => void): void {
    const { bitsPerSample, clock, detector } = this;
    const attack = ATTACK * bitsPerSample;
    const decay = DECAY * bitsPerSample;
    detector.push(block, (mark, space, sound, start) => {
      this.mark = Math.max(QUIETEST, this.mark + (mark - this.mark) * (mark > this.mark ? attack : decay));
      this.space = Math.max(QUIETEST, this.space + (space - this.space) * (space > this.space ? attack : decay));
      const before = this.level;
      this.level = mark / this.mark - space / this.space;
      const ago = clock.push(this.level);
      if (ago !== null) {
        this.readPlain(this.level + (before - this.level) * ago, tell);
        this.readSequences(sound, start, (detector.length - 1) / 2 - ago, tell);
      }
      this.samples++;
    });
  }

  private readPlain(level: number, tell: (frame: HeardFrame, now: number) => void): void {
    const decided = { tone: level > 0 ? 0 : 1, certainty: Math.abs(level), doubtful: 1 };
    const frame = this.plain.push(decided, this.hearsSignal);
    if (frame) tell(frame, this.samples * this.bitsPerSample);
  }

  /** The middle of the bit lies so many samples behind `start`. */
  private readSequences(
    sound: Float32Array,
    start: number,
    middle: number,
    tell: (frame: HeardFrame, now: number) => void,
  ): void {
    const bit = this.filter.hear(sound, start, this.samples, middle);
    for (const [sequence, frames] of this.sequences) {
      const frame = frames.push(sequence.push(bit), this.hearsSignal);
      if (frame) tell(frame, this.samples * this.bitsPerSample - DECISION_DELAY);
    }
  }
}
