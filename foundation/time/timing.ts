import { TimeOfDay } from './time-of-day';
import { uptime } from './uptime';

/** The clock and timers of everything that waits, handed in so that tests can drive time. */
export interface Timing {
  /** The time of day, in milliseconds since the epoch. It may be wrong, and put right at any moment. */
  now(): number;
  /** The time by which stored things have grown old, for whoever deletes them. It lags behind a clock that leaps ahead. */
  steadyNow(): number;
  /**
   * Milliseconds that never jump, for all that is only remembered: limits, queues, windows, timeouts. They begin near
   * zero and mean nothing to another process, so they are never stored, sent or shown.
   */
  uptime(): number;
  /** Tells of a time at which the station was up, for a computer whose clock has yet to be set. */
  remember(time: number): void;
  setTimeout(run: () => void, ms: number): TimerHandle;
  clearTimeout(handle: TimerHandle): void;
}

/** For those who only look at the clocks. */
export type Clocks = Pick<Timing, 'now' | 'uptime'>;

/** What `setTimeout` gave: a number on a page, an object in Node.js. Only `clearTimeout` looks inside. */
export type TimerHandle = unknown;

/** Some 25 days. Platforms take a longer wait for none at all, and whoever then waits again would do so without end. */
const LONGEST_WAIT_MS = 2 ** 31 - 1;

const clock = new TimeOfDay({ now: () => Date.now(), uptime });

export const systemTiming: Timing = {
  now: timeOfDay,
  steadyNow: steadyTimeOfDay,
  uptime,
  remember: (time) => clock.remember(time),
  setTimeout: (run, ms) => setTimeout(run, Math.min(ms, LONGEST_WAIT_MS)),
  clearTimeout: (handle) => clearTimeout(handle as ReturnType<typeof setTimeout>),
};

/**
 * `now()` for screens and all else that isn't handed a `Timing`. In a window of the desktop host this is the time that
 * its station has, whatever the window's own computer says: what screens compare it with comes from the station.
 */
export function timeOfDay(): number {
  return clock.now();
}

/** `steadyNow()` for all that isn't handed a `Timing`. */
export function steadyTimeOfDay(): number {
  return clock.steady();
}

/** For windows: what time their station has at this moment. */
export function setTimeOfDay(time: number): void {
  clock.set(time);
}
