import { systemTiming, type TimerHandle, type Timing } from './timing';

/** What is awaited, or null when it takes longer than that. */
export async function soon<Value>(
  awaited: Promise<Value>,
  withinMs: number,
  timing: Pick<Timing, 'setTimeout' | 'clearTimeout'> = systemTiming,
): Promise<Value | null> {
  let timer: TimerHandle;
  const tooLate = new Promise<null>((late) => {
    timer = timing.setTimeout(() => late(null), withinMs);
  });
  return Promise.race([awaited, tooLate]).finally(() => timing.clearTimeout(timer));
}
