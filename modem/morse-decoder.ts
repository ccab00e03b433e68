import { Decimator } from './decimator';
import { MARK_WINDOW_SECONDS, MorseMarks } from './morse-marks';
import { MorseReader } from './morse-reader';
import { type FoundTone, ToneSearch } from './tone-search';

const LOWEST_RATE = 8000;
const LOOK_SECONDS = 0.25;
/** The noise changes, so sound from before is judged in pieces. */
const PIECE_SECONDS = 0.1;
/** A tone is found when it has been keyed for a while, so reading begins with what was heard before. */
const BEFORE_SECONDS = 2.5;

/** Operators pause to think, but not longer, before somebody else has the word. */
const LONGEST_PAUSE = 4;
/** After that, another station that can be heard has it. */
const PAUSE_BEFORE_OTHERS = 1.5;
/** How far off its pitch a tone is still the same. */
const SAME_TONE_HZ = 30;

/** What is less like Morse code is speech, data or noise, and not shown; nor followed for longer than `PATIENCE_SECONDS`. */
const LEAST_LIKENESS = 20;
/** "K" or "R" alone is no more than this, and believed from somebody who answers on the pitch of a recent over. */
const LEAST_LIKENESS_IN_ANSWER = 8;
const RECENT_SECONDS = 20;
/** Learners send one short letter in two or three seconds, and it takes some to be sure. */
const PATIENCE_SECONDS = 20;
const PATIENCE_BEFORE_OTHERS = 3;

/** Beacons never pause. What they send is told in parts, or else it would grow for days. */
const LONGEST_TEXT = 500;

/** Other sounds that come and go regularly are read as the same element again and again. */
const HAS_DOTS = /[^\sTMO0]/;
const HAS_DASHES = /[^\sEISH5]/;

/** What one station sends until it pauses. */
export interface MorseOver {
  /** 1 for the first. */
  readonly number: number;
  /** All of it. What was read last may still change. */
  readonly text: string;
  readonly isOver: boolean;
  /** In seconds of sound. */
  readonly startedAt: number;
  readonly pitchHz: number;
  readonly wpm: number;
}

interface MorseHearing {
  readonly pitchHz: number;
  /** 0 while that can't be told. */
  readonly wpm: number;
  /** The dots and dashes of the letter under way. */
  readonly pattern: string;
  readonly markSecondsAgo: number;
}

interface MorseDecoderOptions {
  readonly sampleRate: number;
  /** Where to look for the strongest tone. */
  readonly minHz: number;
  readonly maxHz: number;
  readonly onText: (over: MorseOver) => void;
}

/** A tone that is being read. */
interface Followed {
  since: number;
  readonly marks: MorseMarks;
  readonly reader: MorseReader;
  pitchHz: number;
  /** Null as long as it isn't taken for Morse code. */
  over: MorseOver | null;
}

/** Text out of the sound of Morse code. */
export class MorseDecoder {
  private readonly options: MorseDecoderOptions;
  private readonly decimator: Decimator;
  private readonly search: ToneSearch;
  /** The last sound that was heard, and how much of it no text was made of. */
  private readonly recent: Float32Array;
  private unread = 0;
  private followed: Followed | null = null;
  /** Of the last station that has paused. */
  private lastOver = { pitchHz: 0, endedAt: 0 };
  private now = 0;
  private nextLook = 0;
  private overs = 0;

  constructor(options: MorseDecoderOptions) {
    const { sampleRate, minHz, maxHz } = options;
    this.options = options;
    this.decimator = new Decimator(sampleRate, Math.max(1, Math.floor(sampleRate / LOWEST_RATE)));
    this.search = new ToneSearch(this.decimator.rate, minHz, maxHz);
    this.recent = new Float32Array(BEFORE_SECONDS * this.decimator.rate);
  }

  /** What is heard right now. */
  get hearing(): MorseHearing | null {
    if (!this.followed) return null;
    const { pitchHz, marks, reader, over } = this.followed;
    const { pattern } = reader.read();
    return { pitchHz, wpm: over?.wpm ?? 0, pattern, markSecondsAgo: marks.secondsSinceOn };
  }

  /** Samples from -1 to 1, at most a second of them. */
  push(block: Float32Array): void {
    const { recent, decimator } = this;
    const sound = decimator.push(block);
    this.search.push(sound);
    if (this.followed) this.hear(this.followed, sound, 0);
    recent.copyWithin(0, sound.length);
    recent.set(sound, recent.length - sound.length);
    this.unread += sound.length;
    this.now += sound.length / decimator.rate;
    if (this.now < this.nextLook) return;
    this.nextLook = this.now + LOOK_SECONDS;
    const tone = this.search.strongest();
    if (this.followed) this.readOn(this.followed, tone);
    if (tone && !this.followed) this.follow(tone);
  }

  /** Nothing more will be heard. */
  end(): void {
    if (!this.followed) return;
    this.followed.marks.end();
    this.tell(this.followed, true);
    this.followed = null;
  }

  private follow(tone: FoundTone): void {
    const reader = new MorseReader();
    const marks = new MorseMarks(this.decimator.rate, tone.power, (stretch) => reader.push(stretch));
    this.followed = { since: this.now, marks, reader, pitchHz: tone.hz, over: null };
    marks.tune(tone.hz);
    const { rate } = this.decimator;
    const piece = PIECE_SECONDS * rate;
    for (let ago = Math.min(this.unread, this.recent.length); ago > 0; ago -= piece) {
      const end = this.recent.length - Math.max(0, ago - piece);
      this.hear(this.followed, this.recent.subarray(this.recent.length - ago, end), ago / rate);
    }
  }

  private hear({ marks, pitchHz }: Followed, sound: Float32Array, secondsAgo: number): void {
    marks.push(sound, this.search.noiseNear(pitchHz, MARK_WINDOW_SECONDS, secondsAgo));
  }

  private readOn(followed: Followed, tone: FoundTone | null): void {
    const off = (tone?.hz ?? followed.pitchHz) - followed.pitchHz;
    const isOther = Math.abs(off) > SAME_TONE_HZ;
    if (!isOther) followed.pitchHz += off / 4;
    followed.marks.tune(followed.pitchHz);
    const silence = this.tell(followed, false);
    const isOver = silence > (isOther ? PAUSE_BEFORE_OTHERS : LONGEST_PAUSE);
    const isHopeless =
      followed.over === null && this.now - followed.since > (isOther ? PATIENCE_BEFORE_OTHERS : PATIENCE_SECONDS);
    if (!isOver && !isHopeless) return;
    if (isOver) this.tell(followed, true);
    if (followed.over) this.lastOver = { pitchHz: followed.pitchHz, endedAt: this.now };
    this.unread = isOver ? silence * this.decimator.rate : 0;
    this.followed = null;
  }

  /** Answers for how long nothing has been keyed. */
  private tell(followed: Followed, isOver: boolean): number {
    const { text, wpm, silence, likeness } = followed.reader.read();
    const { over, since, pitchHz } = followed;
    const least = this.isAnswer(followed) ? LEAST_LIKENESS_IN_ANSWER : LEAST_LIKENESS;
    const isMorse = over !== null || (likeness > least && HAS_DOTS.test(text) && HAS_DASHES.test(text));
    if (isMorse && (isOver || text !== over?.text)) {
      const number = over?.number ?? ++this.overs;
      followed.over = { number, text, isOver, startedAt: since, pitchHz, wpm };
      this.options.onText(followed.over);
      if (!isOver && text.length > LONGEST_TEXT) this.beginNextPart(followed, followed.over);
    }
    return silence;
  }

  private isAnswer({ pitchHz, since }: Followed): boolean {
    const { lastOver } = this;
    return since - lastOver.endedAt < RECENT_SECONDS && Math.abs(pitchHz - lastOver.pitchHz) < SAME_TONE_HZ;
  }

  private beginNextPart(followed: Followed, over: MorseOver): void {
    const text = followed.reader.takeWords();
    if (text === '') return;
    this.options.onText({ ...over, text, isOver: true });
    followed.over = null;
    followed.since = this.now;
  }
}
