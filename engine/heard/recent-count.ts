import { MINUTE_MS } from '../../foundation/time/durations';

/** A busy station files a little behind. */
const FILED_WITHIN_MS = 40_000;

/**
 * How many packets came within the last minutes. That is asked several times a second, and a busy station hears half a
 * million in ten minutes, so the packets of a minute that is over are counted once.
 */
export class RecentCount {
  private readonly count: (since: number, until: number) => Promise<number>;
  /** By the time at which the minute began. */
  private over: ReadonlyMap<number, number> = new Map();

  constructor(count: (since: number, until: number) => Promise<number>) {
    this.count = count;
  }

  /** Packets of the past have gone or have been added. */
  forget(): void {
    this.over = new Map();
  }

  async read(since: number, now: number): Promise<number> {
    const known = this.over;
    const over = new Map<number, number>();
    let sum = 0;
    for (let start = since; start <= now; ) {
      const next = (Math.floor(start / MINUTE_MS) + 1) * MINUTE_MS;
      const isOver = next - start === MINUTE_MS && next + FILED_WITHIN_MS <= now;
      const count = (isOver ? known.get(start) : undefined) ?? (await this.count(start, Math.min(next - 1, now)));
      if (isOver) over.set(start, count);
      sum += count;
      start = next;
    }
    if (this.over === known) this.over = over;
    return sum;
  }
}
