import type { Wave } from './tone-ear';

/** Sequences that differ in their last three tones are followed side by side. */
const PATHS = 8;
/** After so many bits all of them agree about a tone. */
export const DECISION_DELAY = 12;

/** How much each bit teaches about the strength of its tone, and about how far off its frequency the tones are. */
const STRENGTH_LESSON = 0.03;
const TURN_LESSON = 0.01;
/** In radians a bit, beside the usual turn. What is further off is noise, or left to another sequence. */
const MOST_TURN = 0.4;
const QUIETEST = 1e-5;

/** What was decided about one bit. */
export interface DecidedTone {
  /** 0 for mark, 1 for space. */
  readonly tone: number;
  /** How much better this fits than the second best reading. */
  readonly certainty: number;
  /** The tones that are others in that reading: the lowest digit stands for this bit, the next one for the bit before. */
  readonly doubtful: number;
}

/** What was heard of both tones in one bit. */
export interface HeardBit {
  readonly tones: readonly [mark: Wave, space: Wave];
  /** How much further than mark the wave of space has turned by the beginning of this bit, in radians. */
  readonly lead: number;
}

/**
 * Tells tones apart by hearing many bits together. A transmitter's wave runs on through every change of tone, so each bit also
 * tells something about those around it: the sequence of tones is looked for, in the way that Viterbi found, whose wave is most
 * like the sound. It stands nearly twice the noise of a receiver that looks at every bit by itself.
 */
export class ToneSequence {
  /** How far the phase turns in each bit because the tones are too high, in radians. */
  turn: number;
  private readonly phaseLesson: number;
  private readonly usualTurn: number;
  private paths = new Paths();
  private spare = new Paths();
  /** About the last bits, each in the place of the oldest before it. */
  private readonly decisions = Array.from({ length: DECISION_DELAY + 1 }, () => new Decisions());
  private bits = 0;
  /** The score of the best sequence, from which the next ones are counted. */
  private highest = 0;
  private readonly levels: [mark: number, space: number] = [QUIETEST, QUIETEST];

  /**
   * How much each bit teaches about the phase: little is best in noise, much with senders whose bits are uneven. `usualTurn` is
   * the turn of the signals that it listens for.
   */
  constructor(phaseLesson: number, usualTurn: number) {
    this.phaseLesson = phaseLesson;
    this.usualTurn = usualTurn;
    this.turn = usualTurn;
  }

  /** Takes one bit, and answers for that `DECISION_DELAY` bits before it. */
  push({ tones, lead }: HeardBit): DecidedTone {
    const { paths, spare: next, phaseLesson, highest: highestBefore } = this;
    const { margins, differences } = this.decisions[this.bits % this.decisions.length]!;
    let best = 0;
    let highest = Number.NEGATIVE_INFINITY;
    let likenessOfBest = 0;
    let asideOfBest = 0;
    // How the wave has gone on since the last bit depends on the tones of both.
    for (let change = 0; change < 4; change++) {
      const tone = change & 1;
      const before = change >> 1;
      const level = this.levels[tone]!;
      const turned = this.turn + lead * (before - tone);
      const cosine = Math.cos(turned);
      const sine = Math.sin(turned);
      const { x, y } = tones[tone]!;
      // Turned back, so that it can be held against the last bit of each sequence.
      const heardX = x * cosine + y * sine;
      const heardY = y * cosine - x * sine;
      for (let to = change; to < PATHS; to += 4) {
        // Two sequences that differ in their oldest tone alone become one here, and the better one goes on.
        const one = to >> 1;
        const other = one + PATHS / 2;
        const likenessOfOne = heardX * paths.x[one]! + heardY * paths.y[one]!;
        const likenessOfOther = heardX * paths.x[other]! + heardY * paths.y[other]!;
        const ahead = paths.scores[one]! - paths.scores[other]! + level * (likenessOfOne - likenessOfOther);
        margins[to] = Math.abs(ahead);
        differences[to] = (paths.tones[one]! ^ paths.tones[other]!) << 1;
        const from = ahead > 0 ? one : other;
        const likeness = ahead > 0 ? likenessOfOne : likenessOfOther;
        const fromX = paths.x[from]!;
        const fromY = paths.y[from]!;
        // A crash of noise may not count for more than a signal.
        const aside = Math.max(-1, Math.min(1, (heardY * fromX - heardX * fromY) / level));
        // Or else the tone that is expected to be the stronger one would always be preferred.
        const score = paths.scores[from]! - highestBefore + level * (likeness - level / 2);
        next.scores[to] = score;
        next.tones[to] = (paths.tones[from]! << 1) | tone;
        const expectedX = fromX * cosine - fromY * sine;
        const expectedY = fromX * sine + fromY * cosine;
        const lesson = phaseLesson * aside;
        const shorter = 1 / Math.sqrt(1 + lesson * lesson);
        next.x[to] = (expectedX - lesson * expectedY) * shorter;
        next.y[to] = (expectedY + lesson * expectedX) * shorter;
        if (score <= highest) continue;
        best = to;
        highest = score;
        likenessOfBest = likeness;
        asideOfBest = aside;
      }
    }
    this.learn(best & 1, likenessOfBest, asideOfBest);
    this.highest = highest;
    this.paths = next;
    this.spare = paths;
    this.bits++;
    return this.decided(next.tones[best]! >>> DECISION_DELAY);
  }

  private learn(tone: number, likeness: number, aside: number): void {
    const level = this.levels[tone]!;
    this.levels[tone] = Math.max(QUIETEST, level + STRENGTH_LESSON * (likeness - level));
    const turn = this.turn + TURN_LESSON * aside;
    this.turn = Math.max(this.usualTurn - MOST_TURN, Math.min(this.usualTurn + MOST_TURN, turn));
  }

  /** The last of these tones was decided when it came, between the best sequence and that which it has replaced. */
  private decided(tones: number): DecidedTone {
    const { margins, differences } = this.decisions[this.bits % this.decisions.length]!;
    const path = tones & (PATHS - 1);
    return { tone: tones & 1, certainty: margins[path]!, doubtful: differences[path]! };
  }
}

/** The sequences that are followed, each at the place that its last three tones make as a binary number. */
class Paths {
  /** The last one lowest. */
  readonly tones = new Uint32Array(PATHS);
  readonly scores = new Float64Array(PATHS);
  /** Where the wave was in the last bit, on a circle of radius 1. */
  readonly x = new Float64Array(PATHS).fill(1);
  readonly y = new Float64Array(PATHS);
}

/** By how much each sequence was better than the one that it has replaced, and in which tones the two differ. */
class Decisions {
  readonly margins = new Float64Array(PATHS);
  readonly differences = new Uint32Array(PATHS);
}
