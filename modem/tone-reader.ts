import { BitClock } from './bit-clock';
import { FrameReader, type HeardFrame } from './frame-reader';
import { ToneEar } from './tone-ear';
import { DECISION_DELAY, type HeardBit, ToneSequence } from './tone-sequence';
import type { Tones } from './tones';

/** How many bits long the sound is that tells where the tone changes. Longer hears less noise, but also the next bits. */
const WINDOW_BITS = 1.4;
/** How fast the idea of a tone's strength follows a stronger and a weaker one, for each bit that passes. */
const ATTACK = 0.5;
const DECAY = 0.005;
const QUIETEST = 1e-5;

interface ToneReaderOptions {
  readonly tones: Tones;
  readonly rate: number;
  /** A `ToneSequence` is made for each of these lessons, */
  readonly phaseLessons: readonly number[];
  /** and for each of these distances from the tones, in Hz. */
  readonly offsets: readonly number[];
  /** Whether damaged frames are tried in another reading. */
  readonly repairs: boolean;
}

/** Told of every frame, with the time when it ended, in bits since the reader was made, and how many Hz too high it was. */
type Tell = (frame: HeardFrame, now: number, offset: number) => void;

/** Reads frames from one pair of tones, in several ways at once. */
export class ToneReader {
  private readonly samplesPerBit: number;
  /** How far a wave that is one Hz too high has turned after a bit. */
  private readonly turnPerHz: number;
  private readonly window: number;
  private readonly mark: ToneEar;
  private readonly space: ToneEar;
  private readonly clock: BitClock;
  /** Reads each bit by itself, for senders whose wave doesn't run on from bit to bit. */
  private readonly plain: FrameReader;
  private readonly sequences: readonly (readonly [ToneSequence, FrameReader])[];
  /** How strong each of the tones is while it is on. */
  private markLevel = QUIETEST;
  private spaceLevel = QUIETEST;
  private samples = 0;

  constructor({ tones, rate, phaseLessons, offsets, repairs }: ToneReaderOptions) {
    this.samplesPerBit = rate / tones.baud;
    this.turnPerHz = (2 * Math.PI) / tones.baud;
    this.window = Math.round(WINDOW_BITS * this.samplesPerBit);
    this.mark = new ToneEar(tones.mark, rate, this.window + 1);
    this.space = new ToneEar(tones.space, rate, this.window + 1);
    this.clock = new BitClock(1 / this.samplesPerBit);
    this.plain = new FrameReader(repairs);
    this.sequences = offsets.flatMap((offset) =>
      phaseLessons.map(
        (lesson) => [new ToneSequence(lesson, offset * this.turnPerHz), new FrameReader(repairs)] as const,
      ),
    );
  }

  get hearsSignal(): boolean {
    return this.clock.isLocked;
  }

  get isInBlock(): boolean {
    return this.plain.isInBlock || this.sequences.some(([, frames]) => frames.isInBlock);
  }

  push(block: Float32Array, tell: Tell): void {
    this.mark.push(block);
    this.space.push(block);
    this.clock.push(this.levels(), (at, level) => {
      const now = (this.samples + at) / this.samplesPerBit;
      this.readPlain(level, now, tell);
      this.readSequences(at - (this.window - 1) / 2, now - DECISION_DELAY, tell);
    });
    this.samples += block.length;
  }

  /** For each sample of the block: above 0 while mark is the stronger tone. */
  private levels(): Float32Array {
    const attack = ATTACK / this.samplesPerBit;
    const decay = DECAY / this.samplesPerBit;
    const marks = this.mark.strengths(this.window);
    const spaces = this.space.strengths(this.window);
    let { markLevel, spaceLevel } = this;
    const levels = new Float32Array(marks.length);
    for (let i = 0; i < levels.length; i++) {
      const mark = marks[i]!;
      const space = spaces[i]!;
      markLevel = Math.max(QUIETEST, markLevel + (mark - markLevel) * (mark > markLevel ? attack : decay));
      spaceLevel = Math.max(QUIETEST, spaceLevel + (space - spaceLevel) * (space > spaceLevel ? attack : decay));
      levels[i] = mark / markLevel - space / spaceLevel;
    }
    this.markLevel = markLevel;
    this.spaceLevel = spaceLevel;
    return levels;
  }

  private readPlain(level: number, now: number, tell: Tell): void {
    const decided = { tone: level > 0 ? 0 : 1, certainty: Math.abs(level), doubtful: 1 };
    const frame = this.plain.push(decided, this.hearsSignal);
    if (frame) tell(frame, now, 0);
  }

  private readSequences(middle: number, now: number, tell: Tell): void {
    const bit = this.hear(middle - this.samplesPerBit / 2, middle + this.samplesPerBit / 2);
    for (const [sequence, frames] of this.sequences) {
      const frame = frames.push(sequence.push(bit), this.hearsSignal);
      if (frame) tell(frame, now, sequence.turn / this.turnPerHz);
    }
  }

  private hear(from: number, to: number): HeardBit {
    return {
      tones: [this.mark.between(from, to), this.space.between(from, to)],
      lead: this.space.phaseAt(from) - this.mark.phaseAt(from),
    };
  }
}
