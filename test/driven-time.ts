import { setTimeout as sleep } from 'node:timers/promises';
import { TimeOfDay } from '../foundation/time/time-of-day';
import type { Timing } from '../foundation/time/timing';
import { isUnderWay } from './own-sockets';

/** A clock that stands still until a test moves it. */
export class DrivenTime implements Timing {
  private time: number;
  private startedAt: number;
  private readonly timeOfDay = new TimeOfDay({ now: () => this.time, uptime: () => this.uptime() });
  private readonly timers = new Set<Timer>();

  constructor(start = Date.UTC(2026, 0, 1)) {
    this.time = start;
    this.startedAt = start;
  }

  now(): number {
    return this.timeOfDay.now();
  }

  steadyNow(): number {
    return this.timeOfDay.steady();
  }

  remember(time: number): void {
    this.timeOfDay.remember(time);
  }

  uptime(): number {
    return this.time - this.startedAt;
  }

  setTimeout(run: () => void, ms: number): Timer {
    const timer = { at: this.time + Math.max(0, ms), run };
    this.timers.add(timer);
    return timer;
  }

  clearTimeout(handle: unknown): void {
    this.timers.delete(handle as Timer);
  }

  /** Runs every timer that falls due on the way, each at its own time, and lets the promises it settles go on. */
  async advance(ms: number): Promise<void> {
    const end = this.time + ms;
    await settled();
    for (let timer = this.nextUntil(end); timer !== null; timer = this.nextUntil(end)) {
      this.time = Math.max(this.time, timer.at);
      this.timers.delete(timer);
      timer.run();
      await settled();
    }
    this.time = end;
  }

  /** Time goes by and no timer runs, as while a phone sleeps. */
  sleep(ms: number): void {
    this.time += ms;
  }

  /** Somebody sets the clock, or the computer finds out how late it is. Timers run when they would have run. */
  setClock(ms: number): void {
    this.time += ms;
    this.startedAt += ms;
    for (const timer of this.timers) timer.at += ms;
  }

  /** How long each pending timer still has to wait, the next one first. */
  get waits(): readonly number[] {
    return [...this.timers].map((timer) => timer.at - this.time).sort((one, other) => one - other);
  }

  private nextUntil(end: number): Timer | null {
    let next: Timer | null = null;
    for (const timer of this.timers) {
      if (timer.at <= end && (next === null || timer.at < next.at)) next = timer;
    }
    return next;
  }
}

interface Timer {
  at: number;
  readonly run: () => void;
}

/**
 * Whatever was waiting on promises that are settled by now has gone on, has its answers from the database, and has what
 * was on its way to it over the sockets of this process.
 */
export async function settled(): Promise<void> {
  await nextRound();
  // On a busy machine a chain of statements takes several rounds of the event loop.
  while (process.getActiveResourcesInfo().includes('Immediate') || isUnderWay()) {
    await sleep(1);
    await nextRound();
  }
}

function nextRound(): Promise<void> {
  return new Promise((resolve) => {
    setImmediate(resolve);
  });
}
