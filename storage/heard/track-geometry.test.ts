/*
 * Checks where tracks are cut, what counts as movement and how points are thinned, with distances
 * chosen just on either side of the limits.
 */
import { expect, test } from 'vitest';
import type { TrackPoint } from './station-store';
import { hasMoved, segmentTrack, thinned } from './track-geometry';

/**
 * Degrees of latitude per metre, the inverse of the scale in `track-geometry.ts`, so 3000 comes
 * back as 3000 metres.
 */
const METRES = 1 / 111_320;

function point(metresNorth: number, seconds: number, extra: Partial<TrackPoint> = {}): TrackPoint {
  const unknown = { course: null, speed: null, altitude: null, ambiguity: null, reportedAt: null, packetId: null };
  return { at: seconds * 1000, latitude: metresNorth * METRES, longitude: 8, ...unknown, ...extra };
}

// 3000 m in 10 s is about 583 knots, above the floor of 200. A reported speed of 150 lifts the
// limit to 600, while 1200 is ignored as misread. Ambiguity 9 is clamped to 4, which with level 3
// allows 129,640 m.
test.each<[what: string, points: TrackPoint[], segments: number]>([
  ['faster than anything that drives', [point(0, 0), point(3000, 10)], 2],
  ['the same way in a minute', [point(0, 0), point(3000, 60)], 1],
  ['a small leap', [point(0, 0), point(1500, 1)], 1],
  ['two places at once', [point(0, 0), point(3000, 0)], 2],
  ['roughly known places', [point(0, 0, { ambiguity: 3 }), point(30_000, 1, { ambiguity: 9 })], 1],
  ['an aircraft that says so', [point(0, 0, { speed: 150 }), point(3000, 10)], 1],
  ['a speed that was misread', [point(0, 0, { speed: 1200 }), point(3000, 10)], 2],
  ['late packets with times of their own', [point(0, 0, { reportedAt: 0 }), point(3000, 1, { reportedAt: 60_000 })], 1],
  ['a boat that crosses the date line', [point(0, 0, { longitude: 179.99 }), point(0, 600, { longitude: -179.99 })], 1],
  ['no points', [], 0],
])('breaks a track only where nobody can have gone: %s', (_, points, segments) => {
  const track = segmentTrack(points);
  expect(track).toHaveLength(segments);
  // Cutting must not lose, repeat or reorder points.
  expect(track.flat()).toEqual(points);
});

test('tells movement from the rounding of positions', () => {
  // The limit of 37.04 m lies between these 33 m and the 44 m below.
  expect(hasMoved([point(0, 0), point(33, 0)])).toBe(false);
  expect(hasMoved([point(0, 0), point(44, 0)])).toBe(true);
  // Far north, a step to the east is shorter than its degrees say.
  const north = { latitude: 70, longitude: 8 };
  // At 70° north these 60 m shrink to about 20.5 m.
  expect(hasMoved([north, { ...north, longitude: 8 + 60 * METRES }])).toBe(false);
});

test('thins evenly and keeps both ends', () => {
  // The step is 2.5, so the indices 0, 2.5 and 5 round to 0, 3 and 5.
  expect(thinned([0, 1, 2, 3, 4, 5], 3)).toEqual([0, 3, 5]);
  // A maximum below 2 can't hold both ends, so the list comes back whole.
  expect(thinned([0, 1, 2], 1)).toEqual([0, 1, 2]);
});
