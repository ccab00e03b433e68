/*
 * Runs `WorldCache` against a test database opened anew for each test. The tests cover the round
 * trip of tiles with and without JSON functions, the choice of the latest report among overlapping
 * tiles, and the order in which pruning drops things.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import type { SqlDatabase } from '../sql';
import { WORLD_LIMITS, WorldCache, type WorldPoint } from './world-cache';

const NOW = Date.UTC(2031, 3, 9, 12);

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

function point(id: string, more: Partial<WorldPoint> = {}): WorldPoint {
  return { id, latitude: 49.058333, longitude: 8.520833, symbol: '/>', reportedAt: NOW, object: false, ...more };
}

/** A SQLite as some phones have it. */
function withoutJson(database: SqlDatabase): SqlDatabase {
  // The message has to match the pattern in `withJson`; any other error would be thrown on instead
  // of leading to the plain statements.
  const known = (sql: string) => {
    if (sql.includes('json_')) throw new Error('no such function: json_group_array');
    return sql;
  };
  return {
    execute: async (sql, params) => database.execute(known(sql), params),
    query: async (sql, params) => database.query(known(sql), params),
    // The transaction's handle needs the same wrapping, because `putTile` inserts its points
    // through it.
    transaction: (body) => database.transaction((transaction) => body(withoutJson(transaction))),
  };
}

test.each(['with', 'without'])('tiles come back as they were put, %s JSON functions', async (json) => {
  const world = new WorldCache(json === 'with' ? store.db : withoutJson(store.db));
  const clusters = [{ latitude: 49, longitude: 8, count: 12 }];
  // More than two full inserts of 100 rows, so the path without JSON has to split them into 100,
  // 100 and 50.
  const points = Array.from({ length: 250 }, (_, i) =>
    point(`Q0A${i}`, { symbol: i % 2 ? null : "/'", object: i % 3 === 0 }),
  );
  // Q0A0 is listed twice; the second listing must win, whatever its time.
  await world.putTile({ z: 5, x: 1, y: 2 }, [point('Q0A0', { reportedAt: 1 }), ...points], clusters, 'W/"1"', NOW);
  // A tile without content is still an answer and must be found again.
  await world.putTile({ z: 5, x: 1, y: 3 }, [], [], null, NOW);

  // A map zoomed far out asks for more tiles than one statement takes.
  const addresses = Array.from({ length: 1500 }, (_, i) => ({ z: 5, x: i % 50, y: Math.floor(i / 50) }));
  // 1500 addresses make five queries of 300. They cover x from 0 to 49 and y from 0 to 29, which
  // includes both stored tiles.
  const tiles = await world.tiles(addresses, NOW);
  expect(tiles.map(({ y }) => y).sort()).toEqual([2, 3]);
  const full = tiles.find(({ y }) => y === 2)!;
  expect(full).toMatchObject({ etag: 'W/"1"', fetchedAt: NOW, clusters });
  // The order of points within a tile isn't promised, so they are sorted by the number after 'Q0A'
  // first.
  expect([...full.points].sort((a, b) => Number(a.id.slice(3)) - Number(b.id.slice(3)))).toEqual(points);
});

test('a station in several tiles is one point, by its latest report', async () => {
  const { world } = store;
  const latest = point('Q0ABC', { reportedAt: NOW + 5, longitude: 8 });
  await world.putTile({ z: 5, x: 1, y: 2 }, [point('Q0ABC', { longitude: 8.5 })], [], null, NOW - 9);
  await world.putTile({ z: 6, x: 2, y: 4 }, [latest], [], null, NOW);
  expect([...(await world.latestPoints(['Q0ABC', 'Q0XYZ'])).values()]).toEqual([latest]);
  expect(await world.recentPoints(NOW, 10)).toEqual([latest]);
  const bounds = { west: 8, east: 9, south: 49, north: latest.latitude };
  // The point lies exactly on the western and northern edges, which belong to the area. The older
  // copy's tile, fetched at `NOW - 9`, doesn't count towards the age.
  expect(await world.pointsIn(bounds)).toEqual({ points: [latest], fetchedAt: NOW });
  // The eastern edge is outside, so longitude 8 isn't found here.
  expect(await world.pointsIn({ ...bounds, west: 7, east: 8 })).toBeNull();
});

test('what is too old goes, then whole tiles that were used longest ago', async () => {
  const { world } = store;
  const old = point('Q0OLD', { reportedAt: NOW - WORLD_LIMITS.pointMaxAgeMs - 1 });
  await world.putTile({ z: 5, x: 0, y: 0 }, [old], [], null, NOW);
  await world.putTile({ z: 5, x: 1, y: 0 }, [point('Q0A'), point('Q0B')], [], null, NOW - 10);
  await world.putTile({ z: 5, x: 2, y: 0 }, [point('Q0C')], [], null, NOW - 20);
  // Reading the tile moves its use from `NOW - 20` to `NOW + 5`, so the other tile becomes the
  // first to go.
  await world.tiles([{ z: 5, x: 2, y: 0 }], NOW + 5);
  for (const id of ['Q0A', 'Q0B']) await world.putDetail(id, '{}', NOW, null, id === 'Q0A' ? NOW : NOW + 1);
  // No detail of Q0C is stored, so this must not create a row.
  await world.putWeather('Q0C', '{}', null, NOW);

  // One point is too old. Three remain where two are allowed, and dropping the least recently used
  // tile takes both of its points. Of the two details, the one used earlier goes.
  expect(await world.prune(NOW, { ...WORLD_LIMITS, maxPoints: 2, maxDetails: 1 })).toBe(1 + 2 + 1);
  expect((await world.recentPoints(0, 10)).map(({ id }) => id)).toEqual(['Q0C']);
  expect(await world.detail('Q0A', NOW)).toBeNull();
  expect(await world.detail('Q0B', NOW)).toMatchObject({ body: '{}', weather: null });
});
