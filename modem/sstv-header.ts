import type { SoundMemory } from './sound-memory';
import { OFFSETS, SAMPLES_PER_MS, type ToneHistory } from './tone-history';
import { detuning, findPulse } from './tone-pulse';

/** The header by which receivers know the mode: two long tones with a break between, then ten bits. */
export const LEADER_HZ = 1900;
export const LEADER_MS = 300;
export const BREAK_MS = 10;
export const BIT_MS = 30;
export const BIT_HZ = [1300, 1100] as const;
export const START_HZ = 1200;
export const BITS = 10;

export interface SstvHeader {
  readonly vis: number;
  /** The number of the sample at which the picture begins. */
  readonly endsAt: number;
  /** How much higher than they should be all tones are. */
  readonly mistuneHz: number;
}

/** The history tells of 10 ms at a time. */
const PART_MS = 10;
/** What a picture consists of, and its header doesn't. */
const PICTURE_TONES = [1500, 1700, 1900, 2100];
const OTHERS_IN_LEADER = [START_HZ, 1500, 1700, 2100];

/** The least share of the sound that the leader has to be: the rest is noise. */
const LEAST_LEADER = 0.12;
/** Leader and bits are equally strong. What differs by more than this factor is part of a picture. */
const MOST_UNEQUAL = 1.7;
/** Noise may weaken a single bit to this part of the leader. */
const LEAST_BIT = 0.2;
/** A header also looks like one some bits before and after its end, yet less so. */
const SETTLING_MS = 4 * BIT_MS;
/** How far off its end may have been taken to be. */
const END_RANGE_MS = 10;

interface Likeness {
  readonly vis: number;
  readonly offset: number;
  readonly score: number;
  readonly ms: number;
}

/** Finds the headers in what is heard. The first leader often falls victim to a VOX, so the second is enough. */
export class HeaderFinder {
  private best: Likeness | null = null;

  /** To be asked after every millisecond. */
  look(history: ToneHistory, memory: SoundMemory): SstvHeader | null {
    for (const offset of OFFSETS) {
      const likeness = likenessOf(history, offset);
      if (likeness && likeness.score > (this.best?.score ?? 0)) this.best = likeness;
    }
    const { best } = this;
    if (!best || history.now - best.ms < SETTLING_MS) return null;
    this.best = null;
    return measured(best, memory);
  }
}

/** How much the last milliseconds are like a header whose tones are all that much too high. */
function likenessOf(history: ToneHistory, offset: number): Likeness | null {
  const ms = history.now;
  const leaderEnd = BITS * BIT_MS;
  if (ms < leaderEnd + LEADER_MS) return null;
  const tone = (back: number, hz: number) => history.toneBefore(ms - back, hz + offset);
  // Most of what is heard fails already here.
  if (tone(PART_MS, START_HZ) < LEAST_LEADER / 2) return null;
  if (tone(leaderEnd + LEADER_MS / 2, LEADER_HZ) < LEAST_LEADER) return null;

  /** By how much a tone is stronger than any other, from one moment to a later one. */
  const standingOut = (hz: number, from: number, to: number, others: readonly number[]) => {
    let sum = 0;
    for (let back = from - PART_MS; back >= to; back -= PART_MS) {
      sum += tone(back, hz) - Math.max(...others.map((other) => tone(back, other)));
    }
    return (sum * PART_MS) / (from - to);
  };
  // Some bits further on, the leader's end and the first bits look like a leader on the average.
  const third = LEADER_MS / 3 - PART_MS;
  const thirds = [0, 1, 2].map((i) => leaderEnd + PART_MS + i * third);
  const leader = Math.min(...thirds.map((end) => standingOut(LEADER_HZ, end + third, end, OTHERS_IN_LEADER)));
  if (leader < LEAST_LEADER) return null;

  const inBit = (bit: number, hz: number) => {
    const middle = leaderEnd - (bit + 0.5) * BIT_MS;
    const others = [START_HZ, ...BIT_HZ].filter((other) => other !== hz);
    return standingOut(hz, middle + PART_MS, middle - PART_MS, [...others, ...PICTURE_TONES]);
  };
  const bits = Array.from({ length: BITS - 2 }, (_, i) => {
    const [zero, one] = BIT_HZ.map((hz) => inBit(i + 1, hz)) as [number, number];
    return one > zero ? { value: 1, clarity: one } : { value: 0, clarity: zero };
  });
  const clarities = [inBit(0, START_HZ), inBit(BITS - 1, START_HZ), ...bits.map(({ clarity }) => clarity)];
  const clarity = clarities.reduce((sum, each) => sum + each, 0) / BITS;
  const isLikeLeader = clarity < leader * MOST_UNEQUAL && clarity * MOST_UNEQUAL > leader;
  if (!isLikeLeader || Math.min(...clarities) < leader * LEAST_BIT) return null;

  const number = bits.reduce((sum, { value }, i) => sum + (value << i), 0);
  const hasEvenParity = bits.filter(({ value }) => value === 1).length % 2 === 0;
  return hasEvenParity ? { vis: number & 0x7f, offset, score: clarity + leader, ms } : null;
}

function measured({ vis, offset, ms }: Likeness, memory: SoundMemory): SstvHeader {
  const samples = (ofMs: number) => ofMs * SAMPLES_PER_MS;
  const startBit = samples(ms - BITS * BIT_MS);
  const leader = startBit - samples(LEADER_MS - 2 * PART_MS);
  const length = samples(LEADER_MS - 4 * PART_MS);
  const mistuneHz = offset + detuning(memory, [leader], length, LEADER_HZ + offset, samples(5));
  const start = findPulse(memory, [startBit], samples(END_RANGE_MS), samples(BIT_MS), START_HZ + mistuneHz);
  return { vis, endsAt: start.at + samples(BITS * BIT_MS), mistuneHz };
}
