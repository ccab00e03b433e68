// How fast the radio link is, from two things that a station can observe: how closely the frames of another sender follow
// each other, and how soon an answer comes after its own transmission.

/** A transmission of the station: a run of frames in one go. */
interface Burst {
  /** When its first bit went on the air. */
  readonly start: number;
  readonly bits: number;
}

const SLOWEST_BPS = 300;
const FASTEST_BPS = 38_400;

/** A short frame says little, as the pause before it weighs too much. */
const SHORTEST_SAMPLED_INFO = 100;
const SHORTEST_STEP_MS = 20;
const LONGEST_STEP_MS = 4000;
const HEARD_SAMPLES_KEPT = 24;
const HEARD_SAMPLES_NEEDED = 4;
const HEARD_QUANTILE = 0.75;

const ANSWER_SAMPLES_KEPT = 3;
const BURSTS_KEPT = 32;
const HALVINGS = 40;
/** After a shorter transmission, the receiver's own delay decides when the answer comes. */
const LEAST_TIMED_BITS = 6601.56;
const KEPT_UP_SHARE = 0.85;
/** An answer that claims a much faster link has to be confirmed by a similar one. */
const DOUBTFUL_FACTOR = 2;
const CONFIRMING_SHARE = 0.3;

/** The bits that a UI frame without digipeaters puts on the air, stuffing included. */
export function frameBits(infoLength: number): number {
  const addressesControlAndPid = 16;
  const checkSequence = 2;
  const flags = 2;
  return (addressesControlAndPid + infoLength + checkSequence + flags) * 8 * 1.05;
}

export class LinkRate {
  private readonly initial: number;
  private readonly txDelayMs: number;
  private readonly heardSamples: number[] = [];
  private readonly answerSamples: number[] = [];
  /** When each sender was last heard, the longest ago first. */
  private readonly lastHeard = new Map<string, number>();
  private bursts: Burst[] = [];
  private doubted: number | null = null;
  private keptUp = false;

  constructor(initialBps: number, timing: { readonly txDelayMs: number }) {
    this.initial = withinRange(initialBps);
    this.txDelayMs = timing.txDelayMs;
  }

  /** The rate to reckon with, in bits per second. */
  get bps(): number {
    const heard = sorted(this.heardSamples);
    if (heard.length >= HEARD_SAMPLES_NEEDED) {
      return withinRange(heard[Math.round(HEARD_QUANTILE * (heard.length - 1))]!);
    }
    const answers = sorted(this.answerSamples);
    return answers.length > 0 ? withinRange(answers[Math.floor((answers.length - 1) / 2)]!) : this.initial;
  }

  get measured(): boolean {
    return this.heardSamples.length >= HEARD_SAMPLES_NEEDED || this.answerSamples.length > 0;
  }

  /** Whether the radio is known to send as fast as the station hands it frames. */
  get keepsUp(): boolean {
    return this.measured || this.keptUp;
  }

  /** A frame of another station ended at this time. */
  noteHeard(sender: string, infoLength: number, now: number): void {
    const previous = this.lastHeard.get(sender);
    this.lastHeard.delete(sender);
    this.lastHeard.set(sender, now);
    for (const [call, at] of this.lastHeard) {
      if (now - at <= LONGEST_STEP_MS) break;
      this.lastHeard.delete(call);
    }
    if (previous === undefined || infoLength < SHORTEST_SAMPLED_INFO) return;
    const step = now - previous;
    if (step < SHORTEST_STEP_MS || step > LONGEST_STEP_MS) return;
    keep(this.heardSamples, frameBits(infoLength) / (step / 1000), HEARD_SAMPLES_KEPT);
  }

  noteBurst(start: number, bits: number): void {
    keep(this.bursts, { start, bits }, BURSTS_KEPT);
  }

  /** What the next answer tells has nothing to do with the bursts so far. */
  forgetBursts(): void {
    this.bursts = [];
  }

  /** An answer to the bursts so far ended at this time; the answering station usually waits so long before it keys up. */
  noteAnswer(infoLength: number, heardAt: number, replyDelayMs: number): void {
    const bursts = this.bursts;
    this.bursts = [];
    if (bursts.length === 0) return;
    const answerStart = (bps: number) => heardAt - replyDelayMs - this.txDelayMs - (frameBits(infoLength) / bps) * 1000;
    const endsTooLate = (bps: number) => burstsEnd(bursts, bps) > answerStart(bps);
    if (!endsTooLate(SLOWEST_BPS) || burstsEnd(bursts, FASTEST_BPS) >= answerStart(FASTEST_BPS)) return;

    let low = SLOWEST_BPS;
    let high = FASTEST_BPS;
    for (let i = 0; i < HALVINGS; i++) {
      const middle = Math.sqrt(low * high);
      if (endsTooLate(middle)) low = middle;
      else high = middle;
    }
    this.learn(bursts, Math.sqrt(low * high));
  }

  private learn(bursts: readonly Burst[], estimate: number): void {
    const run = lastRun(bursts, estimate);
    const runBits = totalBits(bursts.slice(run));
    if (runBits < LEAST_TIMED_BITS) {
      const span = (bursts[run]!.start - bursts[0]!.start) / 1000;
      if (span > 0 && totalBits(bursts.slice(0, run)) / span >= KEPT_UP_SHARE * this.bps) this.keptUp = true;
      return;
    }
    const { doubted } = this;
    const confirmed = doubted !== null && Math.abs(estimate - doubted) < CONFIRMING_SHARE * doubted;
    if (estimate > DOUBTFUL_FACTOR * this.bps && !confirmed) {
      this.doubted = estimate;
      return;
    }
    this.doubted = null;
    keep(this.answerSamples, estimate, ANSWER_SAMPLES_KEPT);
  }
}

/** When the last burst would have left the air at this rate, each one waiting for those before it. */
function burstsEnd(bursts: readonly Burst[], bps: number): number {
  return bursts.reduce((end, { start, bits }) => Math.max(start, end) + (bits / bps) * 1000, -Infinity);
}

/** Where the last run of bursts without a pause between them begins. */
function lastRun(bursts: readonly Burst[], bps: number): number {
  let first = 0;
  let end = -Infinity;
  bursts.forEach(({ start, bits }, index) => {
    if (start > end) first = index;
    end = Math.max(start, end) + (bits / bps) * 1000;
  });
  return first;
}

function totalBits(bursts: readonly Burst[]): number {
  return bursts.reduce((sum, { bits }) => sum + bits, 0);
}

function keep<T>(list: T[], item: T, most: number): void {
  list.push(item);
  if (list.length > most) list.shift();
}

function sorted(samples: readonly number[]): number[] {
  return [...samples].sort((a, b) => a - b);
}

function withinRange(bps: number): number {
  return Math.min(Math.max(bps, SLOWEST_BPS), FASTEST_BPS);
}
