/** The clock and timers of everything that waits, handed in so that tests can drive time. */
export interface Timing {
  /** Milliseconds since the epoch. */
  now(): number;
  setTimeout(run: () => void, ms: number): TimerHandle;
  clearTimeout(handle: TimerHandle): void;
}

/** What `setTimeout` gave: a number on a page, an object in Node.js. Only `clearTimeout` looks inside. */
export type TimerHandle = unknown;

export const systemTiming: Timing = {
  now: () => Date.now(),
  setTimeout: (run, ms) => setTimeout(run, ms),
  clearTimeout: (handle) => clearTimeout(handle as ReturnType<typeof setTimeout>),
};
