/*
 * Runs the coverage store against a database opened anew for each test. Beacons that differ only
 * in path and time show which hops make a hit and when a second copy adds nothing. Later tests put
 * cells in directly, by merge or SQL, to check grouping, boxes and bands, and the last one resumes
 * a broken backfill.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTestStore, received } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';

const NOW = Date.UTC(2031, 3, 9, 12);
const OWN = [{ call: 'Q0OWN', ssid: 0 }];

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

function beacon(path: string, at = NOW) {
  return received(`Q0ABC-9>APRS,${path}:!4903.50N/00831.25E>on the road`, at);
}

// A used general alias is stored with an empty digi, so the second case counts for everyone but
// under no name.
test.each([
  ['Q0DIG*,WIDE2-1', { everyone: 1, named: 1 }],
  ['WIDE1-1*,WIDE2-1', { everyone: 1, named: 0 }],
  ['WIDE1-1,WIDE2-1', { everyone: 0, named: 0 }],
  ['Q0DIG*,TCPIP*', { everyone: 0, named: 0 }],
  ['NOGATE,Q0DIG*', { everyone: 0, named: 0 }],
])('a position heard by way of %s counts %o', async (path, { everyone, named }) => {
  await store.coverage.apply(...beacon(path), OWN);
  expect(await store.coverage.list()).toHaveLength(everyone);
  expect(await store.coverage.list({ digi: 'q0dig' })).toHaveLength(named);
});

test('what the own digipeater repeats counts once, from whichever side the news comes', async () => {
  const [repeated] = beacon('Q0OWN*,WIDE2-1');
  // No hop is used in this path, so it is no earlier hit and the repeat counts in full.
  const packetId = await store.packets.append(...beacon('WIDE1-1,WIDE2-1'));
  expect(await store.coverage.applyRepeat(repeated, NOW, OWN, packetId)).toBe(true);
  expect(await store.coverage.applyRepeat(repeated, NOW + 10, OWN, packetId)).toBe(false);
  expect(await store.coverage.applyCopy(...beacon('Q0OWN*,WIDE2-1', NOW + 2000), OWN, [''])).toBe(false);
  // Exactly 30,000 ms is still inside the window, which runs from the first repeat because later
  // ones don't renew it.
  expect(await store.coverage.apply(...beacon('Q0OWN*,WIDE2-1', NOW + 30_000), OWN)).toBe(false);
  // Another digipeater carried it as well.
  expect(await store.coverage.applyCopy(...beacon('Q0DIG*', NOW + 3000), OWN, [''])).toBe(true);
  // The row for Q0DIG has one hit that is also extra, so it weighs 1 - 1 = 0 here but 1 when asked
  // for by name.
  expect(await store.coverage.list()).toMatchObject([{ hits: 1 }]);
  expect(await store.coverage.list({ digi: 'Q0DIG' })).toMatchObject([{ hits: 1 }]);
  expect(await store.coverage.apply(...beacon('Q0OWN*,WIDE2-1', NOW + 30_001), OWN)).toBe(true);
});

test('cells are grouped alike on both sides of the equator, and boxes may cross the date line', async () => {
  const cell = { hits: 1, extra: 0, digi: '', firstAt: NOW, lastAt: NOW, mine: false };
  for (const latitude of [-0.0006, -0.0001, 0.0001, 0.0006])
    await store.coverage.merge({ ...cell, latitude, longitude: 0 });
  expect(await store.coverage.list()).toHaveLength(4);
  // The factor is floored to 2. Cells -2, -1, 0 and 1 pair up only thanks to the offset, as
  // SQLite's division towards zero would put -1, 0 and 1 together.
  expect((await store.coverage.list({ factor: 2.7 })).map(({ cells }) => cells)).toEqual([2, 2]);

  for (const longitude of [-175, 175]) await store.coverage.merge({ ...cell, latitude: 10, longitude });
  const box = { south: 5, north: 15, west: 170, east: -170 };
  expect((await store.coverage.list({ bbox: box })).map(({ longitude }) => longitude).sort()).toEqual([-175, 175]);
  expect(await store.coverage.list({ bbox: { ...box, west: -170, east: 170 } })).toEqual([]);
});

test('coverage too much for one statement is grouped as by one', async () => {
  await store.db.execute(
    `WITH RECURSIVE cells (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM cells WHERE i < 23999)
     INSERT INTO coverage (cell_lat, cell_lon, mine, hits, sum_lat, sum_lon, first_at, last_at)
     SELECT i / 100 - 120, i % 100, 0, 1, 0, 0, 1, 1 FROM cells`,
  );
  // Bands end at rows -1, 99 and 119: the first grows to 12,000 cells rather than split the group
  // from -50 to -1.
  const groups = await store.coverage.list({ factor: 50 });
  expect(groups.map(({ cells }) => cells)).toEqual([
    2500, 2500, 2500, 2500, 2500, 2500, 2500, 2500, 1000, 1000, 1000, 1000,
  ]);
});

test('coverage from before it was counted is counted once, also after an interruption', async () => {
  for (let packet = 0; packet < 5; packet++) await store.ingest(...beacon('Q0DIG*', NOW + packet));
  await store.coverage.clear();
  const interrupted = store.coverage.backfill({
    cutoff: NOW + 4,
    batch: 2,
    onProgress: async (after, transaction) => {
      // Throwing in the second batch undoes its two hits, so the next run starts after point 2 and
      // counts points 3 and 4.
      if (after > 2) throw new Error('the app was closed');
      await transaction.execute("INSERT INTO meta VALUES ('coverage_backfill_after', ?)", [String(after)]);
    },
  });
  await expect(interrupted).rejects.toThrow('closed');
  await store.setMeta('coverage_backfill_cutoff', String(NOW + 4));
  expect(await store.backfillCoverage()).toBe(2);
  expect(await store.backfillCoverage()).toBeNull();
  expect(await store.coverage.list()).toMatchObject([{ hits: 4 }]);
});
