/*
 * Pins down both directions of the locator code: text becomes the middle of a cell with its
 * uncertainty, and a position becomes text, out to the edges of the world.
 */
import { expect, test } from 'vitest';
import { describeGridPrecision, parseGrid, toGrid } from './maidenhead';

// JN58 lies at 9 × 20 + 5 × 2 + 1 - 180 = 11° east. JN01 is as large in degrees, but nearer the
// equator and so wider, which takes it over the 100 km limit to the coarsest wording.
test.each([
  [' jn58TD ', 48.145833, 11.625, 3.867, 'to within a few km'],
  ['JN58', 48.5, 11, 92.41, 'to within about 100 km'],
  ['JN', 45, 10, 964.06, 'to within a few hundred km'],
  ['JN01', 41.5, 1, 100.25, 'to within a few hundred km'],
  ['AA00aa00', -89.997917, -179.995833, 0.232, 'to within a few km'],
  ['RR99xx99', 89.997917, 179.995833, 0.232, 'to within a few km'],
])('"%s" is the cell around %d, %d', (locator, latitude, longitude, uncertaintyKm, closeness) => {
  const point = parseGrid(locator)!;
  expect(point.latitude).toBeCloseTo(latitude, 5);
  expect(point.longitude).toBeCloseTo(longitude, 5);
  expect(point.uncertaintyKm).toBeCloseTo(uncertaintyKm, 2);
  expect([point.precision, describeGridPrecision(point, 'metric')]).toEqual([locator.trim().length, closeness]);
});

// S is one letter past the 18 of the first pair, and y one past the 24 of the third.
test.each(['', 'JN5', 'JN58t', 'JS58', 'JN58ty', 'JN58td4x', 'JN58 td', 'J558', 'JN58td25aa'])(
  '"%s" is no locator',
  (text) => expect(parseGrid(text)).toBeNull(),
);

// Longitude 180 wraps round to column A, while latitude 90 stays in the last row.
test.each([
  [48.1467, 11.6083, undefined, 'JN58td'],
  [48.1467, 11.6083, 4, 'JN58'],
  [48.1467, 11.6083, 8, 'JN58td25'],
  [0, 0, undefined, 'JJ00aa'],
  [-33.8688, 151.2093, undefined, 'QF56od'],
  [40.7128, -74.006 - 360, undefined, 'FN20xr'],
  [90, 180, 8, 'AR09ax09'],
  [-90, -180, 8, 'AA00aa00'],
  [Number.NaN, 0, undefined, null],
])('%d, %d in %s characters is %s', (latitude, longitude, length, locator) =>
  expect(toGrid(latitude, longitude, length)).toBe(locator),
);
