/*
 * Tests the statistics through a store opened anew for each test: days across clock changes, sums,
 * rosters, a failed flush, the way between beacons and the backfill from the log. Totals are often
 * read while some counts have not been flushed by the test, so the expected numbers hold for
 * written and fresh counts together. The time zone is fixed because the expected days depend on
 * it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestStore, received } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import { haversineMeters } from './distances';
import { addDays, dayStart, localDay } from './local-days';
import { STATS_PATHS_STARTED_KEY, STATS_STARTED_KEY } from './stats-store';

let store: AprsStore;
beforeEach(async () => {
  // The clocks go forward on 30 March 2031 and back on 26 October.
  vi.stubEnv('TZ', 'Europe/Berlin');
  store = await openTestStore();
});
afterEach(async () => {
  await store.close();
  vi.unstubAllEnvs();
});

/**
 * The offset is written out because this is evaluated before the time zone is set. It falls on the
 * last day before the clocks go forward.
 */
const NOON = new Date('2031-03-29T12:00:00+01:00').getTime();
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

test('days follow the clock on the wall', () => {
  expect(localDay(NOON)).toBe('2031-03-29');
  expect([1, 2, 211, 212].map((days) => addDays('2031-03-29', days))).toEqual([
    '2031-03-30',
    '2031-03-31',
    '2031-10-26',
    '2031-10-27',
  ]);
  expect(dayStart('2031-03-31') - dayStart('2031-03-30')).toBe(23 * HOUR);
  expect(dayStart('2031-10-27') - dayStart('2031-10-26')).toBe(25 * HOUR);
});

test('sums add up, the farthest stays, and a station counts once a day', async () => {
  const { statistics } = store;
  const midnight = dayStart('2031-03-30');
  statistics.note('heardIs', 3, NOON);
  statistics.note('reachM', 8000, NOON);
  // The space and the small letters must not make a second station: the same one is touched below
  // as Q0ABC-7.
  statistics.touch('heard', ' q0abc-7', midnight - MINUTE);
  await statistics.flush();
  // A sum accepts the -1 and gives 3 - 1 = 2, while reachM stays at 8000 against a smaller value,
  // a negative one and NaN.
  statistics.note('heardIs', -1, NOON);
  for (const reach of [3000, -5, Number.NaN]) statistics.note('reachM', reach, NOON);
  for (const at of [midnight - MINUTE, midnight + MINUTE, midnight + HOUR]) statistics.touch('heard', 'Q0ABC-7', at);
  // Comes after touches of later days, so the 28th still shows 0 stations, yet its 5 metres become
  // the farthest.
  statistics.touch('heard', 'Q0ABC-7', midnight - 48 * HOUR, { meters: 5 });

  expect(await statistics.totals()).toMatchObject({ heardIs: 2, reachM: 8000, txRf: 0 });
  expect(await statistics.totals()).not.toHaveProperty('stations');
  expect(await statistics.series('stations', { from: '2031-03-27', to: '2031-03-31' })).toEqual([
    { day: '2031-03-27', value: 0 },
    { day: '2031-03-28', value: 0 },
    { day: '2031-03-29', value: 1 },
    { day: '2031-03-30', value: 1 },
    { day: '2031-03-31', value: 0 },
  ]);
  expect(await statistics.roster('heard', { since: midnight })).toEqual({ seen: 1, fresh: 0 });
  expect(await statistics.farthest('heard')).toEqual({ call: 'Q0ABC-7', meters: 5 });
});

test('a long roster is counted in steps, and a station of two devices once', async () => {
  const { statistics, db } = store;
  // The car holds numbers 0 to 14,999 and home 7,000 to 21,999. They share 8,000, which leaves
  // 22,000 different stations.
  for (const [device, from] of Object.entries({ car: 0, home: 7000 })) {
    await db.execute(
      `WITH RECURSIVE numbers (i) AS (SELECT ${from} UNION ALL SELECT i + 1 FROM numbers WHERE i < ${from + 14_999})
       INSERT INTO stats_calls SELECT '${device}', 'heard', 'Q' || i || 'X', i, ${NOON} + i, 1, NULL FROM numbers`,
    );
  }
  expect(await statistics.roster('heard', { scope: 'all' })).toEqual({ seen: 22_000, fresh: 22_000 });
  // The number also serves as the time first heard, so 7,000 to 21,999 are fresh, which makes
  // 15,000. The last times lie near NOON, so all of them are seen.
  expect(await statistics.roster('heard', { scope: 'all', since: 7000 })).toEqual({ seen: 22_000, fresh: 15_000 });
  expect(await statistics.roster('heard')).toEqual({ seen: 0, fresh: 0 });
});

test('a flush that fails loses and doubles nothing', async () => {
  const { statistics } = store;
  statistics.note('txRf', 2, NOON);
  statistics.touch('heard', 'Q0ABC', NOON);
  const failing = statistics.flush(async () => {
    throw new Error('disk full');
  });
  // Noted before the failing flush is awaited, so the 2 that come back and this 1 must make 3.
  statistics.note('txRf', 1, NOON);
  await expect(failing).rejects.toThrow('disk full');
  expect((await statistics.totals()).txRf).toBe(3);
  expect(await statistics.series('stations', { from: '2031-03-29', to: '2031-03-29' })).toMatchObject([{ value: 1 }]);
});

test('the way between beacons counts as far as a vehicle can have gone', async () => {
  const { statistics } = store;
  const fix = (latitude: number, minutes: number) => ({ latitude, longitude: 8, atMs: NOON + minutes * MINUTE });
  statistics.noteBeacon('Q0OWN-9', fix(49, 0), true);
  statistics.noteBeacon('Q0OWN-9', fix(49.1, 1), true); // 11 km in a minute
  statistics.noteBeacon('Q0OWN-9', fix(49, 0.5), true); // late
  statistics.noteBeacon('Q0OWN-9', fix(49.11, 11), true);
  statistics.noteBeacon('Q0OWN-9', fix(50, 12), false); // a place that was typed in
  const { beacons, beaconM } = await statistics.totals();
  expect(beacons).toBe(5);
  // Only the leg from 49.1 to 49.11 counts. The jump before it is too fast, the late fix doesn't
  // become a starting point, and the typed place adds no way.
  const way = haversineMeters(fix(49.1, 0), fix(49.11, 0));
  expect(beaconM).toBeCloseTo(way);
  // The clock was an hour ahead.
  statistics.noteBeacon('Q0OWN-9', fix(49.1, -40), true);
  // The fix 52 minutes back began a new trail, unlike the one that was half a minute late, so this
  // leg adds the same way again.
  statistics.noteBeacon('Q0OWN-9', fix(49.11, -30), true);
  expect((await statistics.totals()).beaconM).toBeCloseTo(2 * way);
});

test('days from before counting began are counted once from the log, also after an interruption', async () => {
  const beacon = (path: string) => `Q0OWN>APRS,${path}:!4903.50N/00831.25E-`;
  const days = [0, 1, 2].map((day) => NOON + day * 24 * HOUR);
  for (const at of days) {
    await store.ingest(...received('Q0ABC>APRS:>hello', at));
    await store.ingest(...received('Q0XYZ>APRS:>hello', at, { transportId: 'aprs-is', isLocalRF: false }));
    await store.ingest(...received('Q0XYZ>APRS:>hello', at, { transportId: 'replay-file' }));
    await store.ingest(...received(beacon('WIDE1-1'), at, { sentByUs: true }));
    await store.addProvenance(...received(beacon('Q0DIG*'), at + 1), at);
    await store.ingest(...received('Q0ABC>APRS::Q0OWN    :hello', at));
  }
  // Counting began in the afternoon of the third day.
  for (const key of [STATS_STARTED_KEY, STATS_PATHS_STARTED_KEY]) await store.setMeta(key, String(days[2]! + HOUR));
  // Lets the first pass write 29 March and makes it fail on the 30th.
  await store.db.execute(`CREATE TRIGGER full BEFORE INSERT ON stats_days WHEN new.day = '2031-03-30'
    BEGIN SELECT raise(ABORT, 'disk full'); END`);
  const options = { excludeTransports: ['replay-file'] };
  await expect(store.backfillStats(options)).rejects.toThrow('disk full');
  await store.db.execute('DROP TRIGGER full');
  // The first pass has two days left after the failure, and the second has all three.
  expect(await store.backfillStats(options)).toBe(2 + 3);
  expect(await store.backfillStats(options)).toBeNull();

  const { statistics } = store;
  // Each day brings two radio packets from Q0ABC, its status and its message, and one from Q0XYZ
  // over the internet. The replayed one counts nowhere.
  expect(await statistics.totals()).toMatchObject({ heardRf: 6, heardIs: 3, txRf: 3, beacons: 3, beaconsRf: 3 });
  expect(await statistics.totals()).toMatchObject({ messagesReceived: 3, messagesReceivedRf: 3, messagesSent: 0 });
  const each = { from: '2031-03-29', to: '2031-03-31' };
  expect((await statistics.series('stations', each)).map(({ value }) => value)).toEqual([2, 2, 2]);
  // Q0DIG repeated the beacon on each of the three days and counts once on each.
  expect((await statistics.series('carriers', each)).map(({ value }) => value)).toEqual([1, 1, 1]);
});
