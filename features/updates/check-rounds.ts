import { detached } from '../../foundation/detached';
import type { TimerHandle, Timing } from '../../foundation/time/timing';

interface CheckRoundsDeps {
  readonly timing: Timing;
  readonly check: () => Promise<void>;
  /** From the end of a check to the next one; null when there is to be none. */
  readonly pauseMs: () => number | null;
}

/** Checks that follow each other and never overlap: who asks for one while it runs gets that one. */
export class CheckRounds {
  private readonly deps: CheckRoundsDeps;
  private timer: TimerHandle = null;
  private current: Promise<void> | null = null;

  constructor(deps: CheckRoundsDeps) {
    this.deps = deps;
  }

  /** Plans the first check, unless somebody has asked for one already. */
  begin(delayMs: number): void {
    if (this.timer === null && !this.current) this.plan(delayMs);
  }

  now(): Promise<void> {
    this.current ??= this.run();
    return this.current;
  }

  /** Resolves when no check is under way. */
  async settled(): Promise<void> {
    await this.current?.catch(() => undefined);
  }

  private async run(): Promise<void> {
    try {
      await this.deps.check();
    } finally {
      this.current = null;
      const pauseMs = this.deps.pauseMs();
      if (pauseMs !== null) this.plan(pauseMs);
    }
  }

  private plan(delayMs: number): void {
    const { timing } = this.deps;
    timing.clearTimeout(this.timer);
    this.timer = timing.setTimeout(() => {
      this.timer = null;
      detached('updates.check', this.now());
    }, delayMs);
  }
}
