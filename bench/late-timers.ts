import { performance } from 'node:perf_hooks';

const BEAT_MS = 10;

/** Notes how late timers run until the answered function is called, which gives the times in rising order. */
export function watchTimers(): () => readonly number[] {
  const times: number[] = [];
  let due = performance.now() + BEAT_MS;
  const timer = setInterval(() => {
    times.push(Math.max(0, Math.round(performance.now() - due)));
    due = performance.now() + BEAT_MS;
  }, BEAT_MS);
  return () => {
    clearInterval(timer);
    return times.sort((a, b) => a - b);
  };
}

export function describeLateness(times: readonly number[]): string {
  return `${times.at(Math.floor(times.length * 0.99))} ms in one of 100 cases, at most ${times.at(-1)} ms`;
}
