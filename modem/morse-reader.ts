import { FIGURES, LETTERS, PROSIGNS, PUNCTUATION } from './morse-code';
import type { Stretch } from './morse-marks';

// Everything is weighed by logarithms of how likely it is, so that it can be added up.

/** How far dots, dashes and gaps stray from their length, on a logarithmic scale: nobody keys like a machine. */
const MARK_SPREAD = 0.22;
const GAP_SPREAD = 0.3;
const LETTER_GAP_SPREAD = 0.35;
/** What is further off is something else. */
const FURTHEST_OFF = 1;
/** How far one mark or gap moves the idea of the speed. */
const MARK_LESSON = 0.15;
const GAP_LESSON = 0.05;

/** A dot's length at 4.5 and at 66 words per minute, and how far apart the speeds are with which reading begins. */
const SLOWEST = Math.log(1.2 / 4.5);
const FASTEST = Math.log(1.2 / 66);
const SPEED_STEP = Math.log(1.2);
/** That another operator has taken over, who keys at another speed. */
const OTHER_SPEED = -8;

/** In noise there might be an edge at any moment, so each has to be worth it. */
const EDGE = 2;
/** The lengths that marks and gaps could have by chance. */
const ANY_LENGTH = Math.log(200);
/** From three units on, a gap between letters may be as long as it likes: the longer, the less likely it ends just now. */
const ANY_LETTER_GAP = 0.2;
/** A letter that doesn't exist is most likely one that isn't finished. */
const NO_SUCH_SIGN = -8;

const MOST_READINGS = 80;
const FURTHEST_BEHIND = 14;
/** In as many letters there is a gap between words. */
const LONGEST_WORD = 30;

interface Node {
  readonly id: number;
  readonly pattern: string;
  dot?: Node;
  dash?: Node;
  sign?: string;
  /** The code gives frequent letters short signs, so a sign's length tells how frequent it is. */
  readonly frequency: number;
}

const ROOT = signTree();

function signTree(): Node {
  let id = 0;
  const newNode = (pattern: string): Node => {
    const units = [...pattern].reduce((sum, element) => sum + (element === '-' ? 4 : 2), -1);
    return { id: id++, pattern, frequency: -1.9 - 0.2 * units };
  };
  const root = newNode('');
  // Where a prosign is the same as a punctuation mark, that is what is read.
  for (const [sign, pattern] of [...PROSIGNS, ...LETTERS, ...FIGURES, ...PUNCTUATION]) {
    let node = root;
    for (const element of pattern) node = node[element === '-' ? 'dash' : 'dot'] ??= newNode(node.pattern + element);
    node.sign = sign;
  }
  return root;
}

/** A letter that was read, with those before it. */
interface Letter {
  readonly sign: string;
  before: Letter | null;
  /** How long the gap after it is, in units; 0 while it lasts. */
  readonly gap: number;
}

/** One way to understand what has been heard. */
interface Reading {
  readonly isOn: boolean;
  readonly since: number;
  /** The logarithm of a dot's length in seconds. */
  readonly unit: number;
  /** The letter under way. */
  readonly node: Node;
  readonly letters: Letter | null;
  readonly score: number;
  readonly likeness: number;
}

interface MorseReading {
  readonly text: string;
  /** The dots and dashes of the letter under way. */
  readonly pattern: string;
  readonly wpm: number;
  /** Seconds since the last dot or dash. */
  readonly silence: number;
  /** How much more this is like Morse code than like any tone that comes and goes. */
  readonly likeness: number;
}

/** Makes text of the times when a tone is on and off. It follows many readings at once, and in the end one is right. */
export class MorseReader {
  private readings: readonly Reading[];
  private now = 0;

  constructor() {
    const start = { isOn: false, since: 0, node: ROOT, letters: null, score: 0, likeness: 0 };
    const speeds = Math.ceil((SLOWEST - FASTEST) / SPEED_STEP);
    this.readings = Array.from({ length: speeds }, (_, i) => ({ ...start, unit: SLOWEST - i * SPEED_STEP }));
  }

  push({ seconds, evidence }: Stretch): void {
    const next: Reading[] = [];
    for (const reading of this.readings) {
      if (reading.isOn) {
        next.push({ ...reading, score: reading.score + evidence });
        this.endMark(reading, next);
      } else {
        next.push(reading);
        this.endGap(reading, evidence, next);
      }
    }
    // Somebody has tuned, or the speed was misjudged: a mark that nothing can end would go on for ever.
    if (next.every(({ isOn }) => isOn)) {
      next.push(...this.readings.map((reading) => this.turned(reading, OTHER_SPEED, 0, ROOT)));
    }
    this.readings = mostLikely(next);
    this.now += seconds;
  }

  /** What has been read so far. What follows may still change it. */
  read(): MorseReading {
    const best = this.readings.reduce((one, other) => (this.scoreNow(other) > this.scoreNow(one) ? other : one));
    const { isOn, since, unit, node, letters, likeness } = best;
    const isOver = this.isLetterOver(best);
    const isRead = isOver && node.sign !== undefined;
    return {
      text: spelled(isRead ? { sign: node.sign ?? '', before: letters, gap: 0 } : letters),
      pattern: isOver ? '' : node.pattern,
      wpm: 1.2 / Math.exp(unit),
      silence: isOn ? 0 : this.now - since,
      likeness,
    };
  }

  /** Takes away all words that what follows can't change any more, and answers them. */
  takeWords(): string {
    const chains = this.readings.map(({ letters }) => new Set(lettersUpTo(letters)));
    const shared = [...chains[0]!].filter((letter) => chains.every((chain) => chain.has(letter)));
    const [after, ...ends] = shared.slice(0, LONGEST_WORD);
    if (!after || ends.length === 0) return '';
    const last = ends.reduce((one, other) => (other.gap > one.gap ? other : one));
    shared[shared.indexOf(last) - 1]!.before = null;
    return spelled(last).trimEnd();
  }

  private isLetterOver({ isOn, since, unit, node }: Reading): boolean {
    return !isOn && node !== ROOT && this.now - since > 2 * Math.exp(unit);
  }

  private scoreNow(reading: Reading): number {
    const { score, node } = reading;
    if (!this.isLetterOver(reading)) return score;
    return score + (node.sign === undefined ? NO_SUCH_SIGN : node.frequency);
  }

  private endMark(reading: Reading, next: Reading[]): void {
    const length = Math.log(this.now - reading.since);
    const endAs = (node: Node | undefined, units: number) => {
      const off = length - reading.unit - Math.log(units);
      if (node === undefined) return;
      if (Math.abs(off) < FURTHEST_OFF) {
        next.push(this.turned(reading, fitOf(off, MARK_SPREAD), MARK_LESSON * off, node));
      } else if (reading.node === ROOT && reading.unit + off < SLOWEST && reading.unit + off > FASTEST) {
        next.push(this.turned(reading, OTHER_SPEED, off, node));
      }
    };
    endAs(reading.node.dot, 1);
    endAs(reading.node.dash, 3);
  }

  private endGap(reading: Reading, evidence: number, next: Reading[]): void {
    const { node, letters, unit } = reading;
    if (node === ROOT) {
      next.push({ ...reading, isOn: true, since: this.now, score: reading.score + evidence });
      return;
    }
    const off = Math.log(this.now - reading.since) - unit;
    if (Math.abs(off) < FURTHEST_OFF) {
      next.push(this.turned(reading, fitOf(off, GAP_SPREAD), GAP_LESSON * off, node, letters, evidence));
    }
    if (node.sign !== undefined && off > 0) {
      const letter = { sign: node.sign, before: letters, gap: Math.exp(off) };
      next.push(this.turned(reading, letterGapFit(off) + node.frequency, 0, ROOT, letter, evidence));
    }
  }

  private turned(
    { isOn, unit, letters: same, score, likeness }: Reading,
    fits: number,
    lesson: number,
    node: Node,
    letters = same,
    evidence = 0,
  ): Reading {
    return {
      isOn: !isOn,
      since: this.now,
      unit: unit + lesson,
      node,
      letters,
      score: score + fits - EDGE + evidence,
      likeness: likeness + fits,
    };
  }
}

/** How much better a length fits than one by chance. */
function fitOf(off: number, spread: number): number {
  return Math.log(ANY_LENGTH / spread / Math.sqrt(2 * Math.PI)) - (off / spread) ** 2 / 2;
}

function letterGapFit(off: number): number {
  const beyond = off - Math.log(3);
  const fits = fitOf(beyond, LETTER_GAP_SPREAD);
  return beyond > 0 ? Math.max(fits, ANY_LETTER_GAP - beyond) : fits;
}

/** Readings that agree in all that matters from now on are one, and those far behind the best won't catch up. */
function mostLikely(readings: Reading[]): readonly Reading[] {
  readings.sort((a, b) => b.score - a.score);
  const kept = new Map<string, Reading>();
  for (const reading of readings) {
    if (kept.size === MOST_READINGS || reading.score < readings[0]!.score - FURTHEST_BEHIND) break;
    const { isOn, since, unit, node } = reading;
    const key = `${isOn} ${since} ${node.id} ${Math.round(8 * unit)}`;
    if (!kept.has(key)) kept.set(key, reading);
  }
  return [...kept.values()];
}

/** The last one first. */
function* lettersUpTo(last: Letter | null): Generator<Letter> {
  for (let letter = last; letter; letter = letter.before) yield letter;
}

/** Some make long gaps between letters, so what ends a word shows only when all gaps are compared. */
function spelled(last: Letter | null): string {
  const letters = [...lettersUpTo(last)];
  const gaps = letters.map(({ gap }) => gap).filter((gap) => gap > 0);
  let [bestScale, bestScore] = [1, Number.NEGATIVE_INFINITY];
  for (let scale = 0.8; scale < 10; scale *= 1.15) {
    const score = gaps.reduce(
      (sum, gap) => sum + Math.log(inWord(gap / scale) + betweenWords(gap / scale)),
      -2 * Math.log(scale) ** 2,
    );
    if (score > bestScore) [bestScale, bestScore] = [scale, score];
  }
  return letters
    .toReversed()
    .map(({ sign, gap }) => (betweenWords(gap / bestScale) > inWord(gap / bestScale) ? `${sign} ` : sign))
    .join('');
}

/** Four out of five gaps between letters are within a word. */
function inWord(units: number): number {
  return 0.8 * bell(Math.log(units / 3), 0.3);
}

function betweenWords(units: number): number {
  const off = Math.log(units / 7);
  return 0.2 * (off > 0 ? Math.max(0.3, bell(off, 0.35)) : bell(off, 0.35));
}

function bell(off: number, spread: number): number {
  return Math.exp(-((off / spread) ** 2) / 2) / spread;
}
