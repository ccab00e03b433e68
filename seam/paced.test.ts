/*
 * Checks on a fake clock that a paced snapshot passes on the first change at once and skips states
 * during each pause.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { paced } from './paced';
import { Published } from './service';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('whoever draws slowly hears at once of the first change, and then now and then of the newest', () => {
  const count = new Published(0);
  const slow = paced(count, () => 1000);
  const drawn: number[] = [];
  const stop = slow.subscribe(() => drawn.push(slow.get()));
  for (let tick = 1; tick <= 25; tick++) {
    count.set(tick);
    vi.advanceTimersByTime(100);
  }
  // Tick 10 is set at 900 ms and the first pause ends at 1000, so 10 is drawn next.
  expect(drawn).toEqual([1, 10, 20]);
  vi.advanceTimersByTime(5000);
  expect(drawn).toEqual([1, 10, 20, 25]);

  stop();
  count.set(30);
  vi.advanceTimersByTime(5000);
  expect([drawn.length, slow.get()]).toEqual([4, 30]);
});
