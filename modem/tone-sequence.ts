import type { HeardBit } from './bit-filter';

/** Sequences that differ in their last three tones are followed side by side. */
const PATHS = 8;
/** After so many bits all of them agree about a tone. */
export const DECISION_DELAY = 12;

/** How much each bit teaches about the strength of its tone, and about how far off its frequency the tones are. */
const STRENGTH_LESSON = 0.03;
const TURN_LESSON = 0.01;
/** In radians a bit. What is further off is noise. */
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

/**
 * Tells tones apart by hearing many bits together. A transmitter's wave runs on through every change of tone, so each bit also
 * tells something about those around it: the sequence of tones is looked for, in the way that Viterbi found, whose wave is most
 * like the sound. It stands nearly twice the noise of a receiver that looks at every bit by itself.
 */
export class ToneSequence {
  private readonly phaseLesson: number;
  private paths = new Paths();
  private spare = new Paths();
  /** About the last bits, each in the place of the oldest before it. */
  private readonly decisions = Array.from({ length: DECISION_DELAY + 1 }, () => new Decisions());
  private bits = 0;
  private readonly levels: [mark: number, space: number] = [QUIETEST, QUIETEST];
  /** How far the phase turns in a bit because the tones are too high. */
  private turn = 0;

  /** How much each bit teaches about the phase: little is best in noise, much with senders whose bits are uneven. */
  constructor(phaseLesson: number) {
    this.phaseLesson = phaseLesson;
  }

  /** Takes one bit, and answers for that `DECISION_DELAY` bits before it. */
  push({ strengths, phases, jump }: HeardBit): DecidedTone {
    const { paths, spare: next } = this;
    const { margins, differences } = this.decisions[this.bits % this.decisions.length]!;
    let best = 0;
    for (let to = 0; to < PATHS; to++) {
      const tone = to & 1;
      const level = this.levels[tone]!;
      const turned = this.turn - jump * (tone - ((to >> 1) & 1));
      // Two sequences that differ in their oldest tone alone become one here, and the better one goes on.
      const [one, other] = [to >> 1, (to >> 1) + PATHS / 2];
      const offFrom = (from: number) => phases[tone]! - paths.phases[from]! - turned;
      const scoreFrom = (from: number) => paths.scores[from]! + level * strengths[tone]! * Math.cos(offFrom(from));
      const lead = scoreFrom(one) - scoreFrom(other);
      const from = lead > 0 ? one : other;
      margins[to] = Math.abs(lead);
      differences[to] = (paths.tones[one]! ^ paths.tones[other]!) << 1;
      next.tones[to] = (paths.tones[from]! << 1) | tone;
      // Or else the tone that is expected to be the stronger one would always be preferred.
      next.scores[to] = scoreFrom(from) - (level * level) / 2;
      next.offs[to] = offFrom(from);
      next.phases[to] =
        paths.phases[from]! + turned + this.phaseLesson * aside(strengths[tone]! / level, offFrom(from));
      if (next.scores[to]! > next.scores[best]!) best = to;
    }
    this.learn(best & 1, strengths[best & 1]!, next.offs[best]!);
    const highest = next.scores[best]!;
    for (let path = 0; path < PATHS; path++) next.scores[path]! -= highest;
    [this.paths, this.spare] = [next, paths];
    this.bits++;
    return this.decided(next.tones[best]! >>> DECISION_DELAY);
  }

  private learn(tone: number, strength: number, off: number): void {
    const level = this.levels[tone]!;
    this.levels[tone] = Math.max(QUIETEST, level + STRENGTH_LESSON * (strength * Math.cos(off) - level));
    const turn = this.turn + TURN_LESSON * aside(strength / level, off);
    this.turn = Math.max(-MOST_TURN, Math.min(MOST_TURN, turn));
  }

  /** The last of these tones was decided when it came, between the best sequence and that which it has replaced. */
  private decided(tones: number): DecidedTone {
    const { margins, differences } = this.decisions[this.bits % this.decisions.length]!;
    const path = tones & (PATHS - 1);
    return { tone: tones & 1, certainty: margins[path]!, doubtful: differences[path]! };
  }
}

/** How far a wave lies beside the expected one, as a part of that; a crash of noise may not count for more than a signal. */
function aside(strength: number, off: number): number {
  return Math.max(-1, Math.min(1, strength * Math.sin(off)));
}

/** The sequences that are followed, each at the place that its last three tones make as a binary number. */
class Paths {
  /** The last one lowest. */
  readonly tones = new Uint32Array(PATHS);
  readonly scores = new Float64Array(PATHS);
  readonly phases = new Float64Array(PATHS);
  /** How far the last phase was from the expected one. */
  readonly offs = new Float64Array(PATHS);
}

/** By how much each sequence was better than the one that it has replaced, and in which tones the two differ. */
class Decisions {
  readonly margins = new Float64Array(PATHS);
  readonly differences = new Uint32Array(PATHS);
}
