/*
 * Checks that the system's timer holds a wait longer than the platform can count, instead of
 * running it at once.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { systemTiming } from './timing';

test('a wait of months, as a clock that was set back leaves it, does not end at once', async () => {
  const run = vi.fn();
  const timer = systemTiming.setTimeout(run, 2 ** 32);
  await sleep(50);
  systemTiming.clearTimeout(timer);
  expect(run).not.toHaveBeenCalled();
});
