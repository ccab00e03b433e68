/*
 * Tests the timing of the rings that mark new reports, the choice among too many of them, the
 * limits of a view and the time from which changes are asked for. Times are passed in and chance
 * is replaced by a constant where it matters, so the results are exact.
 */
import { expect, test } from 'vitest';
import type { WorldPoint, WorldTile } from '../../storage';
import { viewBox } from '../map-drawing/view-box';
import { playChanges, playPulse, sampleRings, sinceForTiles } from './world-live';

const START = 1_000_000;
const point = (id: string, seconds: number) =>
  ({ id, latitude: 50, longitude: 8, symbol: '/_', reportedAt: seconds * 1000 }) as WorldPoint;

test('reports are played in the rhythm in which they came, and end before the next answer does', () => {
  const times = (points: readonly WorldPoint[], span = 30_000) =>
    playChanges(points, START, span).map(({ at, ring }) => [ring.key, at - START]);
  // The ten seconds between first and last are stretched over 28, which leaves two of the span
  // free at its end. Q2 came after a fifth of the time, hence 5600.
  expect(times([point('Q3', 20), point('Q1', 10), point('Q2', 12)])).toEqual([
    ['Q1@10000', 0],
    ['Q2@12000', 5600],
    ['Q3@20000', 28_000],
  ]);
  // Reports of one moment have no rhythm to stretch, and a span of two seconds leaves no time for
  // one; in both cases all start at once.
  expect(times([point('Q1', 10), point('Q2', 10)]).map(([, at]) => at)).toEqual([0, 0]);
  expect(times([point('Q1', 10), point('Q2', 20)], 2000).map(([, at]) => at)).toEqual([0, 0]);
});

test('what was heard within the last minute is played a minute later, once', () => {
  const cell = (ageMs: number) => ({ latitude: 50.1, longitude: 8, ageMs, kind: 2 }) as const;
  const seen = new Set<string>();
  // Each plays a minute after it was heard: the one of 60 seconds ago now, the one of 10 seconds
  // ago in 50. At 61 seconds it is too late.
  const played = playPulse([cell(10_000), cell(60_000), cell(61_000)], START, START, seen);
  expect(played.map(({ at }) => at - START)).toEqual([0, 50_000]);
  // The next answer tells of the same moment again.
  expect(playPulse([cell(20_000)], START + 10_000, START + 10_000, seen)).toEqual([]);
});

test('of too many rings some are chosen by chance, and keep their order', () => {
  const rings = playChanges(
    Array.from({ length: 40 }, (_, index) => point(`Q${index}`, index)),
    START,
    30_000,
  ).map(({ ring }) => ring);
  const chosen = sampleRings(rings, 30, () => 0.5);
  expect(chosen).toEqual(rings.filter((ring) => chosen.includes(ring)));
  // Exactly as many as allowed are all kept.
  expect([chosen.length, sampleRings(rings, 40)]).toEqual([30, rings]);
});

test('a view ends at the date line and where the map does; changes are asked for from before the oldest tile', () => {
  // At zoom 1 the world is 1024 points wide, so 512 points are 180 degrees, and the east edge
  // would lie at 260. The height exceeds the whole map.
  const box = viewBox({ center: [170, 0], zoom: 1, width: 512, height: 2000 });
  expect([box.west, box.east]).toEqual([80, 180]);
  expect([box.north, box.south].map((latitude) => latitude.toFixed(2))).toEqual(['85.05', '-85.05']);
  const tiles = [900_000, 800_000].map((fetchedAt) => ({ fetchedAt }) as WorldTile);
  // A minute before the older tile, 800,000 less 60,000; without tiles there is no such time.
  expect([sinceForTiles(tiles), sinceForTiles([])]).toEqual([740_000, null]);
});
