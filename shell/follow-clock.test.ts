/*
 * Runs on fake timers to check that a window takes over its station's time at once and again a
 * minute later.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { relativeAgePhrase } from '../foundation/locale/format-time';
import { timeOfDay } from '../foundation/time/timing';
import { Published } from '../seam/service';
import { followClock } from './follow-clock';

const HOUR = 3_600_000;
const NOON = Date.UTC(2027, 0, 1, 12);

// The window's clock stands at 15:00 UTC while the station says 12:00.
beforeEach(() => void vi.useFakeTimers({ now: NOON + 3 * HOUR }));
afterEach(() => void vi.useRealTimers());

test('a window whose clock is three hours ahead tells the time as its station does, also after that was put right', async () => {
  let ahead = -3 * HOUR;
  const facts = { now: async () => Date.now() + ahead };
  await followClock({ services: { facts }, link: new Published({ kind: 'attached' }) });
  expect(timeOfDay()).toBe(NOON);
  expect(relativeAgePhrase(NOON - 300_000)).toBe('5m ago');

  ahead = -2 * HOUR;
  await vi.advanceTimersByTimeAsync(60_000);
  // The window's clock now shows 15:01, and two hours less is 13:01.
  expect(timeOfDay()).toBe(NOON + HOUR + 60_000);
});
