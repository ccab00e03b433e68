/*
 * Runs the world layer's hook on a fake clock against a made-up feed, and checks when it asks for
 * something and what it then draws. A test puts a feed in place before it renders the hook,
 * because the mocked provider hands out whatever the shared holder has at that render. The feed
 * notes questions in a list that it returns, so a test lets some time pass and then compares what
 * was asked, and in which order.
 */
import { renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Station, WorldPoint, WorldTile, WorldTileAddress } from '../../storage';
import { pass } from '../../test/use-screen';
import { useWorldLayer, type WorldLayerOptions } from './use-world-layer';
import type { WorldChanges } from './world-answers';
import { NO_WORLD, type WorldFeed } from './world-feed';
import { tileId } from './world-tiles';

/**
 * Vitest moves the mock above the imports, so the holder its factory reads has to be hoisted too.
 */
const feed = vi.hoisted(() => ({ world: null as WorldFeed | null }));
vi.mock('./world-provider', () => ({ useWorld: () => feed.world }));

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const VIEW = { center: [8, 50], zoom: 8, width: 400, height: 400 } as const;
const OPTIONS: WorldLayerOptions = { on: true, focused: true, view: VIEW, stations: [], objects: [], maxAgeMs: null };

function pointAt(id: string, longitude: number): WorldPoint {
  return { id, latitude: 50, longitude, symbol: '/>', reportedAt: Date.now(), object: false };
}

/** A feed that has one station in every tile, and tells what was asked of it. */
function fakeFeed(change: Partial<WorldFeed> = {}) {
  const asked: string[] = [];
  const tiles = new Map<string, WorldTile>();
  const tileOf = (address: WorldTileAddress): WorldTile => {
    const id = tileId(address);
    const points = [pointAt(`Q${id}`, 8)];
    // Each tile is made once and handed out again: the hook compares points by identity, and a
    // fresh list would count as a changed tile.
    const tile = tiles.get(id) ?? { ...address, fetchedAt: Date.now(), etag: null, points, clusters: [] };
    tiles.set(id, tile);
    return tile;
  };
  feed.world = {
    ...{ ...NO_WORLD, enabled: true, online: true },
    refreshTiles: async (_, options = {}) => void asked.push(options.force ? 'whole tiles' : 'tiles'),
    standIns: async (addresses) => addresses.map(tileOf),
    changes: async () => {
      asked.push('changes');
      return null;
    },
    pulse: async () => {
      asked.push('pulse');
      return null;
    },
    ...change,
  };
  return asked;
}

async function show(options: Partial<WorldLayerOptions> = {}) {
  const shown = renderHook((change: Partial<WorldLayerOptions>) => useWorldLayer({ ...OPTIONS, ...change }), {
    initialProps: options,
  });
  await pass(0);
  return shown;
}

test('nothing is asked for before the map has come to rest, nor while nobody looks', async () => {
  const asked = fakeFeed();
  const { result, rerender } = await show({ view: null });
  await pass(5000);
  expect([asked, result.current.data]).toEqual([[], null]);
  rerender({ focused: false });
  await pass(5000);
  expect(asked).toEqual([]);
  rerender({});
  await pass(349);
  expect(asked).toEqual([]);
  // Now 60,350 ms have passed since the rerender: the first fetch came at 350 ms, the repeat at
  // 60,000 ms.
  await pass(60_001);
  expect(asked).toEqual(['tiles', 'tiles']);
  expect(result.current.data?.points.length).toBeGreaterThan(0);
});

test('until the tiles of a new view are there, the old ones stay', async () => {
  let isSlow = false;
  fakeFeed();
  const { standIns } = feed.world!;
  feed.world = { ...feed.world!, standIns: async (addresses) => (isSlow ? [] : standIns(addresses)) };
  const { result, rerender } = await show();
  const before = result.current.data?.points;
  isSlow = true;
  rerender({ view: { ...VIEW, center: [60, 50] } });
  await pass(100);
  expect(result.current.data?.points).toEqual(before);
  // The fetch at 350 ms counts as done even though it brought nothing, so the empty answer now
  // replaces the old tiles.
  await pass(1000);
  expect(result.current.data).toBeNull();
});

test('what was heard here hides its double; a saved copy is faded and dated', async () => {
  fakeFeed({ online: false });
  const { result } = await show();
  const point = result.current.data!.points[0]!;
  // The clock hasn't moved since the tiles were made, so their age is exactly now.
  expect(result.current).toMatchObject({ asOf: Date.now(), data: { dimmed: true } });
  const older = { callsign: point.id, latitude: 50, longitude: 9, symbol: null, lastPositionAt: 5 } as Station;
  const other = await show({ stations: [older] });
  expect([...other.result.current.hideLocal]).toEqual([point.id]);
});

test('who has gone is drawn again once the tiles have a newer report', async () => {
  const answers: (WorldChanges | null)[] = [];
  fakeFeed({ changes: async () => answers.shift() ?? null });
  const { result, rerender } = await show({ live: true });
  const { id } = result.current.data!.points[0]!;
  const isDrawn = () => result.current.data!.points.some((point) => point.id === id);
  // In time for the first question, as changes are followed only after the tiles were refreshed at
  // 350 ms.
  answers.push({ status: 'ok', t: Date.now(), points: [], gone: [id] });
  await pass(400);
  expect(isDrawn()).toBe(false);

  // Taken out before the feed is replaced, or the new function would end up calling itself.
  const { standIns } = feed.world!;
  const newer = (tile: WorldTile) => ({ ...tile, points: tile.points.map((point) => pointAt(point.id, 8)) });
  feed.world = { ...feed.world!, version: 1, standIns: async (addresses) => (await standIns(addresses)).map(newer) };
  // The holder is no React state, so only a rerender makes the hook see the new feed. Its points
  // are dated 400 ms after the station was reported gone.
  rerender({ live: true });
  await pass(400);
  expect(isDrawn()).toBe(true);
});

test('closed in, what moves is played over the next half minute; further out only rings are', async () => {
  const answers: (WorldChanges | null)[] = [];
  const asked = fakeFeed({ changes: async () => answers.shift() ?? null });
  const { result, rerender } = await show({ live: true });
  const now = Date.now();
  // One comes and one goes, which is why the number of points stays the same below.
  answers.push({ status: 'ok', t: now, points: [pointAt('QNEW', 8.01)], gone: [result.current.data!.points[0]!.id] });
  const before = result.current.data!.points.length;
  await pass(400);
  expect(result.current.data?.points.map(({ id }) => id)).toContain('QNEW');
  expect(result.current.data?.points).toHaveLength(before);
  expect(result.current.rings).toMatchObject([{ longitude: 8.01, kind: 1 }]);
  await pass(4000);
  expect(result.current.rings).toEqual([]);

  answers.push({ status: 'reset', t: now });
  await pass(30_000);
  expect(asked).toContain('whole tiles');

  // Far enough out for other tiles than the close ones. The pulse doesn't wait for the refresh, so
  // the tiles are asked for last.
  rerender({ live: true, view: { ...VIEW, zoom: 5.9 } });
  await pass(1000);
  expect(asked.at(-1)).toBe('tiles');
  expect(asked).toContain('pulse');
  // Only the play knew this station, and it is cleared when live ends; the tiles never had it.
  rerender({ live: false });
  await pass(1000);
  expect(result.current.data?.points.map(({ id }) => id)).not.toContain('QNEW');
});
