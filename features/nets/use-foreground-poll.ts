import { useEffect, useRef } from 'react';
import { uptime } from '../../foundation/time/uptime';
import { appFront } from '../../native/app-front';

const POLL_TICK_MS = 15_000;

/**
 * Runs something at once, and from then on whenever the interval has passed, for as long as the screen is in front and
 * somebody can see it. Give it an operation that stays the same; another one begins anew. The interval is asked for at
 * every look.
 */
export function useForegroundPoll(run: () => void, interval: () => number, screenInFront: boolean): void {
  const latestInterval = useRef(interval);
  latestInterval.current = interval;
  useEffect(() => {
    if (!screenInFront) return;
    let lastRun = Number.NEGATIVE_INFINITY;
    const runIfDue = () => {
      const now = uptime();
      if (!appFront.isInFront() || now - lastRun < latestInterval.current()) return;
      lastRun = now;
      run();
    };
    runIfDue();
    const timer = setInterval(runIfDue, POLL_TICK_MS);
    const unwatch = appFront.watch(runIfDue);
    return () => {
      clearInterval(timer);
      unwatch();
    };
  }, [run, screenInFront]);
}
