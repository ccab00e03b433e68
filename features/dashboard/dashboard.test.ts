/*
 * Checks the dashboard's calculations on plain values, with no store or screen. The first three
 * tests follow a tile list from its stored form through placement and edits, the last three follow
 * a chart from its filter through its range of days to its bars. Each test stands alone, and the
 * expected values pin down limits at which a small change of the rules would show.
 */
import { expect, test } from 'vitest';
import { addDays, localDay } from '../../storage/statistics/local-days';
import { buildBars, periodRange } from './periods';
import {
  addTile,
  DEFAULT_DASHBOARD,
  moveTile,
  normalizeDashboard,
  placeTiles,
  reshapeTile,
  swapTiles,
} from './placement';
import { type Metric, tileSeries } from './tile-specs';

test('stored tiles stay once and whole; an empty list is no default one', () => {
  // A `tall` of 1 is dropped because it is not true, the second `heard` is a duplicate, `gone` is
  // no known tile and 7 is no tile at all.
  const stored = [{ id: 'heard', size: 'small', tall: 1 }, { id: 'heard', size: 'wide' }, { id: 'gone' }, 7];
  expect(normalizeDashboard(stored)).toEqual([{ id: 'heard', size: 'small' }]);
  expect([normalizeDashboard([]), normalizeDashboard('x')]).toEqual([[], null]);
});

test('tiles flow in reading order and never back into a hole', () => {
  expect(placeTiles(DEFAULT_DASHBOARD).rows).toBe(5);
  const tiles = normalizeDashboard([
    { id: 'heard' },
    { id: 'sent', tall: true },
    { id: 'dx', size: 'wide' },
    { id: 'reach' },
  ])!;
  // The tall tile fills column 1 in rows 0 and 1, so the wide one starts in row 2 and leaves a
  // hole at column 0, row 1. The last tile goes on to row 3 instead of filling it.
  const { placements, rows } = placeTiles(tiles);
  expect([rows, ...placements.map(({ col, row }) => [col, row])]).toEqual([4, [0, 0], [1, 0], [0, 2], [0, 3]]);
});

test('edits that change nothing give the same list', () => {
  const tiles = DEFAULT_DASHBOARD;
  expect([
    moveTile(tiles, 0, -1),
    moveTile(tiles, 7, 1),
    addTile(tiles, 'heard'),
    swapTiles(tiles, 'heard', 'heard'),
  ]).toEqual([tiles, tiles, tiles, tiles]);
  // `toEqual` above compares contents; this asks for the very same array, so a caller can tell by
  // identity that nothing changed.
  expect(moveTile(tiles, 0, -1)).toBe(tiles);
  // Going back from large to wide must leave no height behind: `toEqual` would fail on a remaining
  // `tall: true`.
  const [, heard] = reshapeTile(reshapeTile(tiles, 'heard', 'large'), 'heard', 'wide');
  expect(heard).toEqual({ id: 'heard', size: 'wide' });
});

test('a filter leaves a tile its part, or nothing', () => {
  expect(tileSeries('airMiles', 'is')).toBeNull();
  expect(tileSeries('gated', 'rf')?.series).toEqual(['gatedRf', 'gatedIs']);
  // Stations have no count of their own for the internet, so the radio's are to be taken off all
  // of them.
  expect(tileSeries('stations', 'is')).toEqual({ series: ['stations'], less: 'stationsRf' });
});

test('all days are charted from the first counted one, a week at the least and a year at the most', () => {
  const now = Date.now();
  const today = localDay(now);
  const from = (daysBack: number) => periodRange('all', now, addDays(today, -daysBack)).seriesFrom;
  // 500 days are cut to 365 with today included, hence 364 back; 3 days are stretched to a week,
  // hence 6 back.
  expect([from(500), from(100), from(3)]).toEqual([addDays(today, -364), addDays(today, -100), addDays(today, -6)]);
});

test('days fold into bars: sums are added, of a greatest value the greatest stays', () => {
  // Eight days in at most three bars make three days a bar, filled from the newest: 5+6+7, 2+3+4,
  // and 0+1 for the two left over. With the greatest value kept instead, they give 7, 4 and 1.
  const days = Array.from({ length: 8 }, (_, index) => ({ day: `2026-06-0${index + 1}`, value: index }));
  const heights = (metric: Metric) =>
    buildBars(new Map([[metric, days]]), [metric], 3).map((bar) => [bar.from, bar.value]);
  expect(heights('heardRf')).toEqual([
    ['2026-06-01', 1],
    ['2026-06-03', 9],
    ['2026-06-06', 18],
  ]);
  expect(heights('reachM').map(([, value]) => value)).toEqual([1, 4, 7]);
});
