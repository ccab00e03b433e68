/** How far a change of tone moves the clock: firmly while it looks for a signal, gently once it follows one. */
const PULL_SEARCHING = 0.4;
const PULL_LOCKED = 0.12;
/** Changes of tone come at random times in noise, and at the edges of bits in a signal. */
const LOCKED_BELOW = 0.12;
const LOST_ABOVE = 0.18;
const MEMORY = 1 / 12;
const NOISE = 0.25;
/** A signal changes its tone at least every seven bits. */
const LONGEST_SILENCE_BITS = 9;

/** Finds the middle of each bit in what a slicer measures, and tells whether there is a signal at all. */
export class BitClock {
  isLocked = false;
  private readonly bitsPerSample: number;
  /** From 0 at one edge to 1 at the next. */
  private phase = 0;
  private before = 0;
  private jitter = NOISE;
  private bitsSinceChange = 0;

  constructor(bitsPerSample: number) {
    this.bitsPerSample = bitsPerSample;
  }

  /** The level in the middle of a bit when that has just passed, else null. Above 0 is mark. */
  push(level: number): number | null {
    const { before, bitsPerSample } = this;
    const phase = this.phase + bitsPerSample;
    const isMiddle = this.phase < 0.5 && phase >= 0.5;
    const middle = isMiddle ? level + ((before - level) * (phase - 0.5)) / bitsPerSample : null;
    this.phase = phase >= 1 ? phase - 1 : phase;
    this.before = level;
    if (level > 0 !== before > 0) this.change(level / (level - before), isMiddle);
    else if (isMiddle && ++this.bitsSinceChange > LONGEST_SILENCE_BITS) this.lose();
    return middle;
  }

  /** The tone has changed, a part of a sample ago. */
  private change(samplesAgo: number, isMiddle: boolean): void {
    this.bitsSinceChange = 0;
    const at = this.phase - samplesAgo * this.bitsPerSample;
    const error = at > 0.5 ? at - 1 : at;
    this.jitter += (Math.abs(error) - this.jitter) * MEMORY;
    if (this.jitter < LOCKED_BELOW) this.isLocked = true;
    else if (this.jitter > LOST_ABOVE) this.isLocked = false;
    const moved = this.phase - error * (this.isLocked ? PULL_LOCKED : PULL_SEARCHING);
    this.phase = moved < 0 ? moved + 1 : moved >= 1 ? moved - 1 : isMiddle ? Math.max(0.5, moved) : moved;
  }

  private lose(): void {
    this.isLocked = false;
    this.jitter = NOISE;
  }
}
