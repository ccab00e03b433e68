/*
 * Checks the map's flat-earth arithmetic: scale, circles, and the nearest point on a line.
 * Arguments take latitude before longitude, while the points that come back have longitude first.
 */
import { expect, test } from 'vitest';
import {
  circleRing,
  metresPerPoint,
  nearestOnPath,
  quickDistanceMetres,
  segmentHit,
  zoomForResolution,
} from './map-geometry';

test('a point of the screen covers half as much with each zoom, and at 60 degrees', () => {
  expect(metresPerPoint(0, 0)).toBe(78271.51696);
  expect(metresPerPoint(1, 0)).toBe(78271.51696 / 2);
  expect(metresPerPoint(1, 60)).toBeCloseTo(78271.51696 / 4, 6);
  expect(zoomForResolution(metresPerPoint(12.5, 48), 48)).toBeCloseTo(12.5, 9);
});

test('a circle is a closed ring, also around a pole', () => {
  // 111,320 metres are one degree at the equator, so the ring reaches from 9 to 11 degrees east.
  // Its 48 steps start in the east, 12 to a quarter, and the 49th point closes it.
  const ring = circleRing(0, 10, 111_320);
  expect(ring).toHaveLength(49);
  expect(ring[48]).toEqual(ring[0]);
  const corners = [ring[0]!, ring[12]!, ring[24]!, ring[36]!].map((point) => point.map((value) => Math.round(value)));
  expect(corners).toEqual([
    [11, 0],
    [10, 1],
    [9, 0],
    [10, -1],
  ]);
  expect(circleRing(90, 0, 1000).flat().every(Number.isFinite)).toBe(true);
});

test('the nearest place of a line lies between its ends or is one of them', () => {
  expect(quickDistanceMetres(50, 8, 51, 8)).toBe(110_540);
  // Beside the middle, beyond the end, and a line that is only a point.
  expect(segmentHit(1, 0.5, 0, 0, 0, 1)).toMatchObject({ metres: 110_540, at: [0.5, 0] });
  // The point lies 3 degrees east and the line ends at 1, so the end is nearest, 2 degrees away.
  expect(segmentHit(0, 3, 0, 0, 0, 1)).toMatchObject({ metres: 2 * 111_320, at: [1, 0] });
  expect(segmentHit(0, 0, 0, 1, 0, 1).at).toEqual([1, 0]);

  // The date line is a line like any other.
  expect(quickDistanceMetres(0, 179, 0, -179)).toBe(2 * 111_320);
  // -179.5 is matched as 180.5, and the hit keeps the line's own count beyond 180.
  expect(segmentHit(1, -179.5, 0, 179, 0, 181)).toMatchObject({ metres: 110_540, at: [180.5, 0] });

  // A path of one point or none has no segment to hit.
  expect(nearestOnPath(0, 0, [[[5, 5]], []])).toBeNull();
  const north = [[-1, 1] as const, [1, 1] as const];
  const south = [[-1, -1] as const, [1, -1] as const];
  // Both lines are one degree away; the first one given wins.
  expect(nearestOnPath(0, 0, [north, south])?.at).toEqual([0, 1]);
});
