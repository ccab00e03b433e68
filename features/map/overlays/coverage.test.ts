/*
 * Checks the arithmetic behind the coverage heat map: how wide its squares are, how strongly a
 * place is coloured, when cells must be loaded again and where the map opens. Plain views and
 * cells go in and numbers or boxes come out, so no map or store is needed. The box computed for
 * loading is also what the reload check compares with the box in view.
 */
import { expect, test } from 'vitest';
import {
  coverageBounds,
  coverageFactorHeld,
  coverageMainBody,
  coverageNeedsReload,
  coverageOpeningView,
  coverageRadiusPoints,
  coverageWeight,
  parseCoveragePanelChoice,
} from './coverage';

// The 16 picked at zoom 10 is kept at zoom 11, where its squares are still within 26 points. At
// 11.2 they would be wider than that, and at 8.9 narrower than 5.5, so a factor is picked afresh.
test.each<[zoom: number, held: number | null, factor: number]>([
  [0, null, 16384],
  [10, null, 16],
  [14, null, 1],
  [11, 16, 16],
  [11.2, 16, 8],
  [8.9, 16, 32],
])('at zoom %d, after %s, squares are %d cells wide', (zoom, held, factor) =>
  expect(coverageFactorHeld(zoom, held)).toBe(factor),
);

test('the first hits in a place count the most, and spots stay of a size that can be seen', () => {
  const weights = [0, -3, 1, 5, 40].map((hits) => Number(coverageWeight({ hits, cells: 1 }).toFixed(3)));
  // One hit gives ln 2 / ln 21 = 0.228. At 20 hits per cell the weight reaches 1, which 40 hits in
  // two cells just do.
  expect([...weights, coverageWeight({ hits: 40, cells: 2 })]).toEqual([0, 0, 0.228, 0.589, 1, 1]);
  expect([coverageRadiusPoints(17, 1), coverageRadiusPoints(2, 1), Math.round(coverageRadiusPoints(14, 1))]).toEqual([
    110, 8, 26,
  ]);
});

test('what was loaded serves until the view leaves it, but never across the date line', () => {
  const view = { center: [8, 50], zoom: 10, width: 400, height: 400 } as const;
  const loaded = { bounds: coverageBounds(view), factor: 16 };
  const movedBy = (degrees: number) => coverageBounds({ ...view, center: [8 + degrees, 50] }, 0);
  // The view is 0.27 degrees wide.
  expect([movedBy(0.06), movedBy(0.08)].map((seen) => coverageNeedsReload(loaded, seen, 16))).toEqual([false, true]);
  expect(coverageBounds({ ...view, zoom: 0 })).toMatchObject({ west: -180, east: 180 });
  const pacific = coverageBounds({ ...view, center: [180, 0] });
  expect(pacific.west > pacific.east && coverageNeedsReload({ bounds: pacific, factor: 16 }, pacific, 16)).toBe(true);
});

test('a map opens on where most was heard, on both sides of the date line, or else around home', () => {
  const cell = (latitude: number, longitude: number, hits = 20) => ({ latitude, longitude, hits, cells: 1 });
  const near = [-0.2, -0.1, 0, 0.1, 0.2].flatMap((east) => Array(8).fill(cell(10, east < 0 ? 180 + east : east - 180)));
  const cells = [...near, cell(60, 10, 1)];
  // The forty near cells weigh 1 each and the far one 0.228, so 95% of the total, about 38.2, is
  // reached before the far cell's turn.
  expect(coverageMainBody(cells).every(({ latitude }) => latitude === 10)).toBe(true);
  const size = { width: 400, height: 400 };
  expect(Math.abs(coverageOpeningView(cells, size, null).center[0])).toBeCloseTo(180);
  expect(coverageOpeningView([], size, { latitude: 1, longitude: 2 }, cells)).toEqual({ center: [2, 1], zoom: 9 });
  expect(coverageOpeningView([], size, null, [cell(3, 4)])).toEqual({ center: [4, 3], zoom: 9 });
  // Where nothing has weight, a sum of 0 is already enough at the first cell.
  expect(coverageMainBody([cell(1, 1, 0), cell(2, 2, 0)])).toHaveLength(1);
});

test.each([
  [{ choice: 'mine' }, 'mine'],
  [{ choice: 'yours' }, 'digi'],
  [['mine'], 'digi'],
  [null, 'digi'],
])('a stored choice of %j is "%s"', (stored, choice) => expect(parseCoveragePanelChoice(stored)).toBe(choice));
