/*
 * Checks references at ordinary places, in the irregular zones and at the limits of latitude, then
 * how ambiguity shortens them.
 */
import { expect, test } from 'vitest';
import { mgrsOf, toMgrs } from './mgrs';

// Both limits, 84 and -80, still have a reference; just beyond them there is none.
test.each([
  [0, 0, '31N AA 66021 00000'],
  [0, 180, '1N AA 66021 00000'],
  [60, 5, '32V KM 76979 58157'],
  [78, 15, '33X WG 00000 58369'],
  [84, 0, '31X DP 65005 29005'],
  [84.0001, 0, null],
  [-80, 0, '31C DM 41867 16915'],
  [-80.0001, 0, null],
  [21.3, -157.85, '4Q FJ 19283 55784'],
  [-33.8688, 151.2093, '56H LH 34368 50948'],
])('%d, %d is %s', (latitude, longitude, reference) => {
  expect(toMgrs(latitude, longitude)).toBe(reference);
});

test('a reference is no closer than the station has said where it is', () => {
  const references = [null, 0, 1, 2, 3, 4].map((ambiguity) => mgrsOf(21.3, -157.85, ambiguity));
  const exact = '4Q FJ 19283 55784';
  // Digits are cut: 55784 becomes 557, where rounding would give 558.
  expect(references).toEqual([exact, exact, '4Q FJ 192 557', '4Q FJ 19 55', '4Q FJ 1 5', '4Q FJ']);
  expect(mgrsOf(null, 1, 0)).toBeNull();
});
