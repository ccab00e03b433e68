/** So much of the clock's idea of the edges comes from the last change of tone. */
const LESSON = 1 / 36;
/** So much each change of tone teaches about the sender's pace, and so much of that each one in noise has forgotten. */
const PACE_LESSON = 0.007;
const PACE_FORGOTTEN = 0.03;
/** The agreement from which on there is a signal, which noise reaches once in some minutes, and that below which it is gone. */
const LOCKED_ABOVE = 0.38;
const LOST_BELOW = 0.3;
/** A signal changes its tone at least every seven bits. */
const LONGEST_SILENCE_BITS = 9;

/** Finds the middle of each bit by the changes of tone, and tells whether there is a signal at all. */
export class BitClock {
  isLocked = false;
  private readonly bitsPerSample: number;
  /** From 0 at one edge to 1 at the next. */
  private phase = 0;
  private before = 0;
  /**
   * How much faster than it should the sender goes. A tracker without a crystal may be a hundredth off, and the phase
   * alone would always lag behind it.
   */
  private pace = 0;
  /**
   * How well the changes agree about the place of the edges, from 0 to 1. In noise each says something else, so that the
   * clock soon follows a signal that begins; the longer they agree, the less a single one moves it.
   */
  private agreement = 0;
  private bitsSinceChange = 0;

  constructor(bitsPerSample: number) {
    this.bitsPerSample = bitsPerSample;
  }

  /**
   * Takes levels that are above 0 during one tone and below during the other. Tells of the middle of each bit: its place among
   * them, which may lie between two, and the level there.
   */
  push(levels: Float32Array, tell: (at: number, level: number) => void): void {
    for (let i = 0; i < levels.length; i++) {
      const level = levels[i]!;
      const { before } = this;
      const bitsPerSample = this.bitsPerSample * (1 + this.pace);
      const phase = this.phase + bitsPerSample;
      const isMiddle = this.phase < 0.5 && phase >= 0.5;
      this.phase = phase >= 1 ? phase - 1 : phase;
      this.before = level;
      if (level > 0 !== before > 0) this.change(level / (level - before), isMiddle);
      else if (isMiddle && ++this.bitsSinceChange > LONGEST_SILENCE_BITS) this.lose();
      if (!isMiddle) continue;
      const ago = (phase - 0.5) / bitsPerSample;
      tell(i - ago, level + (before - level) * ago);
    }
  }

  /** The tone has changed, a part of a sample ago. */
  private change(samplesAgo: number, isMiddle: boolean): void {
    this.bitsSinceChange = 0;
    // Each change is an arrow on a dial that goes round once in a bit, and the clock follows their mean.
    const angle = 2 * Math.PI * (this.phase - samplesAgo * this.bitsPerSample);
    const along = this.agreement + LESSON * (Math.cos(angle) - this.agreement);
    const aside = LESSON * Math.sin(angle);
    this.agreement = Math.hypot(along, aside);
    if (this.agreement > LOCKED_ABOVE) this.isLocked = true;
    else if (this.agreement < LOST_BELOW) this.isLocked = false;
    // The next sender has a pace of its own, and noise between the two teaches nonsense.
    this.pace -= PACE_LESSON * aside + PACE_FORGOTTEN * (1 - this.agreement) ** 2 * this.pace;
    const moved = this.phase - Math.atan2(aside, along) / (2 * Math.PI);
    this.phase = moved < 0 ? moved + 1 : moved >= 1 ? moved - 1 : isMiddle ? Math.max(0.5, moved) : moved;
  }

  private lose(): void {
    this.isLocked = false;
    this.agreement = 0;
    this.pace = 0;
  }
}
