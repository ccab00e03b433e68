/** Clocks that are kept right over the network go back and forth a little now and then. */
const SLACK_MS = 60_000;

export interface Clocks {
  readonly now: () => number;
  readonly uptime: () => number;
}

/** Notices when somebody sets the clock. */
export class ClockWatch {
  private readonly clocks: Clocks;
  /** The time of day at uptime zero. */
  private epoch: number;

  constructor(clocks: Clocks) {
    this.clocks = clocks;
    this.epoch = clocks.now() - clocks.uptime();
  }

  /** By how much it was set ahead since the last look; 0 when it wasn't, less when it was set back. */
  leap(): number {
    const before = this.epoch;
    this.epoch = this.clocks.now() - this.clocks.uptime();
    const leap = this.epoch - before;
    return Math.abs(leap) > SLACK_MS ? leap : 0;
  }
}
