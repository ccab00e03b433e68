/*
 * Checks the centre and zoom that viewForPoints picks for spread, single and missing places.
 * Places are given latitude first, the centre longitude first.
 */
import { expect, test } from 'vitest';
import { viewForPoints } from './fit-view';

/**
 * Less the default margin of 32 on both sides, 512 points remain, the world's width at zoom 0. A
 * span of 20 degrees thus gives log2(360 / 20) = 4.17.
 */
const FRAME = { width: 576, height: 576 };

test.each<[what: string, places: [latitude: number, longitude: number][], center: [number, number], zoom: number]>([
  [
    'more than half of the world',
    [
      [0, -100],
      [0, 100],
      [0, 0],
    ],
    [0, 0],
    0.85,
  ],
  [
    'the short way across the date line',
    [
      [0, 170],
      [0, -170],
    ],
    [180, 0],
    4.17,
  ],
  ['a single place', [[50, 8]], [8, 50], 9],
  [
    'places above each other',
    [
      [60, 8],
      [-60, 8],
    ],
    [8, 0],
    1.25,
  ],
])('shows %s', (_, places, [longitude, latitude], zoom) => {
  const points = places.map(([latitude, longitude]) => ({ latitude, longitude }));
  const view = viewForPoints(points, FRAME);
  expect(view?.center[0]).toBeCloseTo(longitude);
  expect(view?.center[1]).toBeCloseTo(latitude);
  expect(view?.zoom).toBeCloseTo(zoom, 2);
});

test('shows nothing without places', () => expect(viewForPoints([], FRAME)).toBeNull());
