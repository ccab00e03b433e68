/*
 * Checks when the orbit store fetches, what it keeps and what it tells after a fault. Fetch is
 * replaced by a queue of prepared answers, and the time is passed in as an argument, so hours go
 * by without waiting. The state file is the real one, which lets a second store play the restart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { stateFile } from '../../foundation/state/state-file';
import { issTleCooldownUntil } from './orbit-service';
import { IssOrbitStore } from './orbit-store';

const LINES = [
  '1 25544U 98067A   08264.51782528 -.00002182  00000-0 -11606-4 0  2927',
  '2 25544  51.6416 247.4627 0006703 130.5360 325.0288 15.72125391563537',
];
const TLE = { name: 'ISS (ZARYA)', line1: LINES[0], line2: LINES[1] };
const HOUR = 3_600_000;
const MINUTE = 60_000;
const NOW = Date.UTC(2026, 5, 1);
const file = stateFile('iss-tle.json');

let answers: (() => Promise<Response>)[] = [];
/**
 * A fetch beyond the prepared answers throws, which the store would report as a service out of
 * reach.
 */
const fetched = vi.fn((_url: string, _init: RequestInit) => answers.shift()!());

beforeEach(() => vi.stubGlobal('fetch', fetched));
afterEach(() => {
  vi.unstubAllGlobals();
  fetched.mockClear();
  // Otherwise the next test would start with the orbit kept by this one.
  file.delete();
});

/**
 * Builds a new Response for each call, as a body can be read only once.
 */
const says =
  (body: string, status = 200) =>
  async () =>
    new Response(body, { status });
/**
 * Line ends with a carriage return and an empty last line, both of which the parser has to drop.
 */
const orbit = says([TLE.name, ...LINES, ''].join('\r\n'));

test('the orbit is fetched when it is due, kept over a restart, and never lost to a fault', async () => {
  const store = new IssOrbitStore('https://orbits.test/iss');
  const settled = () => expect.poll(() => store.orbit.get().refreshing).toBe(false);
  answers = [orbit, says('<html>', 200), says('', 503), orbit];
  store.ensureIssTle(NOW);
  // The first call has already marked the state as refreshing, so this one must not fetch again.
  store.ensureIssTle(NOW);
  await settled();
  expect(store.orbit.get()).toEqual({ tle: TLE, fetchedAt: NOW, refreshing: false, error: null });

  const restarted = new IssOrbitStore('https://orbits.test/iss');
  // After 11 of the 12 hours the kept orbit is read from the file and nothing is fetched.
  restarted.ensureIssTle(NOW + 11 * HOUR);
  expect(restarted.orbit.get()).toEqual(store.orbit.get());
  // Half an hour is within the cooldown, so even asking by hand fetches nothing.
  await store.refreshIssTle(NOW + 30 * MINUTE);
  expect(fetched).toHaveBeenCalledTimes(1);

  const due = NOW + 12 * HOUR;
  store.ensureIssTle(due);
  await settled();
  expect(store.orbit.get()).toMatchObject({ tle: TLE, fetchedAt: NOW, error: 'The reply was not an orbit.' });
  // Five minutes after a failed try is within the ten that the store waits by itself. The
  // operator's own request below doesn't wait for them.
  store.ensureIssTle(due + 5 * MINUTE);
  expect(fetched).toHaveBeenCalledTimes(2);
  await store.refreshIssTle(due + 5 * MINUTE);
  expect(store.orbit.get()).toMatchObject({ tle: TLE, error: 'Server returned 503.' });
  // Eleven minutes after the try by hand at minute 5, so the wait is over.
  store.ensureIssTle(due + 16 * MINUTE);
  await settled();
  expect(store.orbit.get()).toMatchObject({ fetchedAt: due + 16 * MINUTE, error: null });
});

test('a service that is out of reach, or silent, is told apart', async () => {
  vi.useFakeTimers();
  const store = new IssOrbitStore('https://orbits.test/iss');
  answers = [async () => Promise.reject(new Error('No way there'))];
  await store.refreshIssTle(NOW);
  expect(store.orbit.get().error).toMatch('could not be reached');
  // Never answers, and rejects only when the store's own timeout aborts the request.
  fetched.mockImplementationOnce(
    (_url, { signal }) => new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason))),
  );
  // The same time will do, since a failed fetch leaves fetchedAt null and starts no cooldown.
  const refreshed = store.refreshIssTle(NOW);
  await vi.advanceTimersByTimeAsync(15_000);
  await refreshed;
  vi.useRealTimers();
  expect(store.orbit.get()).toEqual({
    tle: null,
    fetchedAt: null,
    refreshing: false,
    error: 'Timed out reaching CelesTrak.',
  });
});

test('a damaged file is as good as none, and a clock that was wrong stops nothing', async () => {
  // Without its first character the line is 68 long instead of 69, so the parser refuses the kept
  // orbit.
  file.write(JSON.stringify({ tle: { ...TLE, line2: LINES[1]!.slice(1) }, fetchedAt: NOW }));
  answers = [orbit, orbit];
  const store = new IssOrbitStore('https://orbits.test/iss');
  store.ensureIssTle(NOW + 1000 * 24 * HOUR);
  await expect.poll(() => store.orbit.get().tle).toEqual(TLE);
  // The last fetch now lies 1000 days ahead. A time in the future must not count as recent, or
  // nothing would be fetched until then.
  store.ensureIssTle(NOW);
  await expect.poll(() => store.orbit.get().fetchedAt).toBe(NOW);
  // Ten minutes leave 50 to wait, a full hour leaves none, and neither does a fetch in the future.
  const ages = [10 * MINUTE, HOUR, -1000 * HOUR];
  expect(ages.map((age) => issTleCooldownUntil(NOW - age, NOW))).toEqual([NOW + 50 * MINUTE, null, null]);
});
