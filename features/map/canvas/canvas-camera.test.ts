/*
 * Checks which moves CanvasCamera asks of the map, and when. Each test builds a camera with a fake
 * handle that only records its moves, then compares that list with what is expected. Nothing
 * reports back where the map came to rest, so the camera's view stays as the test set it. The last
 * test instead reads the app's log and its queue of crash reports.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readAppLog } from '../../../foundation/logs/app-log';
import { queuedCrashes } from '../../../foundation/reports/crash-reports';
import type { MapCameraMove } from '../../../native/map-view/api';
import type { Station } from '../../../storage';
import { mapCommand } from '../../map-drawing/map-command';
import { cosOfDegrees, METRES_PER_DEGREE_EAST, metresPerPoint } from '../../map-drawing/map-geometry';
import { sidesByPanel } from '../sheets/panel-offset';
import { CanvasCamera } from './canvas-camera';

const SIZE = { width: 400, height: 800 };
const STATION = { callsign: 'Q1', longitude: 8, latitude: 50 } as Station;
const TARGET = { kind: 'station', station: STATION } as const;

let moves: MapCameraMove[];

/**
 * Null for the size makes a map that hasn't been laid out yet; left out, it is 400 by 800. The
 * moves go into the list that beforeEach empties.
 */
function cameraAt(zoom: number, size: typeof SIZE | null = SIZE): CanvasCamera {
  const camera = new CanvasCamera({ center: [8, 50], zoom, bearing: 0 });
  camera.handle.current = { easeTo: async (move) => void moves.push(move) };
  camera.size = size;
  return camera;
}

// The camera waits with setTimeout for a map without a size, so the tests turn the clock
// themselves.
beforeEach(() => {
  moves = [];
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
});

test.each([
  [false, 0.1],
  [true, 0.31],
])('what is chosen stands above the sheet (expanded: %s)', (expanded, share) => {
  const camera = cameraAt(12);
  camera.setSheet(expanded);
  camera.lift(TARGET);
  const [longitude, latitude] = moves[0]!.center!;
  expect(longitude).toBeCloseTo(8, 9);
  // The way from the station down to the new centre, as a share of the height: degrees become
  // metres, at 110,540 each, then points. With the sheet closed it is 0.1 of 800, or 80 points;
  // with the sheet expanded, 248.
  expect(((50 - latitude) * 110_540) / metresPerPoint(12, 50) / SIZE.height).toBeCloseTo(share, 6);
  expect(moves[0]).not.toHaveProperty('zoom');
});

test.each([
  ['at its place', 0, 277],
  ['on the left', -500, 692],
])('what is chosen stands beside the panel of a wide window: %s', (_, x, middle) => {
  const area = { width: 1000, height: 800, wide: true, controls: 50, covered: { bottom: 0, right: 0 } };
  const camera = cameraAt(12, area);
  camera.panelSides = () => sidesByPanel(area, { x, y: 0 });
  camera.lift(TARGET);
  const [longitude, latitude] = moves[0]!.center!;
  // How far the station stands to the right of the centre, in points. The first case gives 277 -
  // 500 = -223, so the centre lies 223 points east of the station.
  const east = ((8 - longitude) * METRES_PER_DEGREE_EAST * cosOfDegrees(50)) / metresPerPoint(12, 50);
  expect(area.width / 2 + east).toBeCloseTo(middle, 6);
  // With panelSides set, the sheet's share counts as 0, so nothing moves north or south.
  expect(latitude).toBeCloseTo(50, 9);
});

test('the sheet opens beside what was chosen, unless the user has moved the map since', () => {
  const camera = cameraAt(12);
  camera.lift(TARGET);
  camera.setSheet(true);
  expect(moves).toHaveLength(2);
  // The expanded sheet takes a larger share of the height, so the centre goes further south than
  // at the first lift.
  expect(moves[1]!.center![1]).toBeLessThan(moves[0]!.center![1]);
  camera.setSheet(false);
  // This is what a grab of the map does. Closing the sheet made no move, and opening it again now
  // makes none either, as no place is left to raise.
  camera.keepInSight(null);
  camera.setSheet(true);
  expect(moves).toHaveLength(2);
});

test('a map that is turned lifts towards the top of the screen all the same', () => {
  const camera = cameraAt(12);
  // East is up.
  camera.view = { ...camera.view, bearing: 90 };
  camera.lift(TARGET);
  const [longitude, latitude] = moves[0]!.center!;
  // The centre moves towards the foot of the screen, which is west here.
  expect(longitude).toBeLessThan(8);
  expect(latitude).toBeCloseTo(50, 9);
});

test('a request that comes before the map has its size waits for it, and a newer one takes its place', () => {
  const camera = cameraAt(9, null);
  camera.focus({ token: 1, station: STATION });
  camera.goTo({ token: 2, center: [1, 2], zoom: 5 });
  expect(moves).toEqual([]);
  // The wait starts over every 400 ms for as long as there is no size. One more such step, at 5200
  // ms, falls into the 400 ms that follow once the size is set.
  vi.advanceTimersByTime(5000);
  expect(moves).toEqual([]);
  camera.size = SIZE;
  vi.advanceTimersByTime(400);
  expect(moves).toEqual([{ center: [1, 2], zoom: 5, durationMs: 600 }]);

  camera.focus({ token: 3, station: STATION, at: [9, 51] });
  // The view still says zoom 9, and a focus goes to at least 14.
  expect(moves[1]).toMatchObject({ zoom: 14 });
  expect(moves[1]!.center![0]).toBeCloseTo(9, 9);
});

test('following goes there once and then glides along', () => {
  const camera = cameraAt(8);
  camera.follow(null);
  camera.follow([8, 50]);
  camera.follow([8.1, 50]);
  camera.stopFollowing();
  camera.follow([8.2, 50]);
  // The null before made no move. The first position raises the zoom from 8 to 11, the second only
  // shifts the centre, and after the stop the next one counts as a first again.
  expect(moves.map(({ zoom, durationMs }) => [zoom, durationMs])).toEqual([
    [11, 450],
    [undefined, 1200],
    [11, 450],
  ]);
});

test('routes are fitted without zooming in, and left alone when they lead too far away', () => {
  const camera = cameraAt(9);
  camera.fit([
    [
      [8, 50],
      [8.01, 50.01],
    ],
  ]);
  expect(moves[0]).toMatchObject({ zoom: 9, durationMs: 500 });
  // The view hasn't changed since the last fit, so this one starts from where that move leads, and
  // so does the next.
  camera.fit([
    [
      [8, 50],
      [8.9, 50.1],
    ],
  ]);
  expect(moves[1]!.zoom).toBeGreaterThan(7.75);
  expect(moves[1]!.zoom).toBeLessThan(9);
  camera.fit([
    [
      [8, 50],
      [14, 54],
    ],
  ]);
  expect(moves).toHaveLength(2);
});

test('routes that arrive while the map is on its way to a station leave it that close', () => {
  const camera = cameraAt(9);
  camera.focus({ token: 1, station: STATION });
  const far = [STATION, { longitude: 8.2, latitude: 50 }].map(
    ({ longitude, latitude }) => [longitude!, latitude!] as const,
  );
  camera.fit([far]);
  expect(moves.map(({ zoom }) => zoom)).toEqual([14]);
  // A new object is what counts here, even with the same values: the camera compares views by
  // identity to know whether its last move is still under way. From zoom 9 the same line can be
  // fitted.
  camera.view = { center: [8, 50], zoom: 9, bearing: 0 };
  camera.fit([far]);
  expect(moves).toHaveLength(2);
});

test('a map that has gone is a line in the log, anything else a report', async () => {
  const camera = cameraAt(9);
  camera.handle.current = null;
  camera.zoomIn();
  // Lets the rejected promise run through before the log is read.
  await vi.advanceTimersByTimeAsync(0);
  expect(readAppLog().at(-1)).toMatch(/map {5}map\.zoomIn: the map had gone, nothing moved$/);
  expect(queuedCrashes()).toEqual([]);

  mapCommand('map.follow', () => Promise.reject(new Error('no such zoom')));
  await vi.advanceTimersByTimeAsync(0);
  expect(queuedCrashes()).toHaveLength(1);
});
