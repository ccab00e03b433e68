/*
 * Checks how findPlace chooses between a stored position, a newly located one and none. The
 * location service is a stub, and its delayed answers run on fake timers, so that minutes pass at
 * once. With such delays the call is started first, then the clock is moved on, and only then is
 * the promise awaited; awaiting it earlier would hang.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Published } from '../../seam/service';
import { findPlace } from './find-place';
import type { LocationService } from './location-service';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const after = <Value>(seconds: number, value: Value) =>
  new Promise<Value>((resolve) => setTimeout(resolve, seconds * 1000, value));

test('what a browser has guessed is looked for anew, and says how far off it may be', async () => {
  const guess = { latitude: 48, longitude: 8, timestamp: 0, fresh: true, accuracy: 50_000 };
  // The stored guess doesn't count as known, so even a rough answer of 30 km is returned, along
  // with its accuracy.
  const found = findPlace({
    place: new Published({ position: null, measured: guess, home: null }),
    askForPermission: () => after(0, { granted: true }),
    locate: () => after(1, { coords: { latitude: 47, longitude: 8, accuracy: 30_000 } }),
  } as unknown as LocationService);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await found).toMatchObject({ latitude: 47, accuracy: 30_000 });
});

// The limit of 15 s covers the locating alone: 60 s for the permission and 10 s for the fix still
// succeed, while 16 s of locating gives null.
test.each([
  ['a user who thinks about the permission loses nothing by it', 60, 10, { latitude: 47, longitude: 8 }],
  ['a receiver that finds nothing is given up', 0, 16, null],
])('%s', async (_, asking, locating, place) => {
  const found = findPlace({
    place: new Published({ position: null, measured: null, home: null }),
    askForPermission: () => after(asking, { granted: true }),
    locate: () => after(locating, { coords: { latitude: 47, longitude: 8 } }),
  } as unknown as LocationService);
  await vi.advanceTimersByTimeAsync(80_000);
  expect(await found).toEqual(place);
});

// At 50 s, below the limit of 60 s, the stored 48 is returned without locating. At an hour the new
// 47 wins if it is good to 5 m, but one of 50 km is a guess and leaves 48.
test.each([
  ['of just now', 50, 5, 48],
  ['of an hour ago, unless there is a newer one', 3600, 5, 47],
  ['of an hour ago, if there is nothing but a guess', 3600, 50_000, 48],
])('a place that was measured is taken: one %s', async (_, age, accuracy, latitude) => {
  const measured = { latitude: 48, longitude: 8, timestamp: Date.now() - age * 1000, fresh: true };
  const found = findPlace({
    place: new Published({ position: null, measured, home: null }),
    askForPermission: async () => ({ granted: true }),
    locate: async () => ({ coords: { latitude: 47, longitude: 8, accuracy } }),
  } as unknown as LocationService);
  expect(await found).toMatchObject({ latitude });
});
