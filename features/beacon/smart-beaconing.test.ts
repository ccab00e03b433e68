/*
 * Checks when a beacon is due, how speed is derived from two fixes, where a blurred position is
 * placed and how typed numbers are read. The functions get every input, including the time, as
 * arguments, so no clock is faked and the tests share no state.
 */
import { expect, test } from 'vitest';
import { ambiguityCentre } from './ambiguity';
import { beaconInterval, shouldBeacon, speedKnotsBetween } from './smart-beaconing';
import { normalizeDecimalText, parseDecimal, readCoordinate } from './typed-numbers';

// At 10 knots the interval is 90 * 52 / 10 = 468 seconds and a corner needs 28 + 260 / 10 = 54
// degrees. From 330 to 30 is 60 degrees across north, a corner; from 350 it is only 40.
test.each([
  ['the first fix', { lastBeaconAt: null, lastCourse: null }, 0, 'first-fix', 0],
  ['a corner', { lastBeaconAt: 0, lastCourse: 330 }, 25, 'corner', 0],
  ['a corner too soon after the last beacon', { lastBeaconAt: 0, lastCourse: 330 }, 15, 'not-due', 453],
  ['no more than a bend', { lastBeaconAt: 0, lastCourse: 350 }, 25, 'not-due', 443],
  ['a long way since the last beacon', { lastBeaconAt: 0, lastCourse: 30 }, 468, 'interval', 0],
])('at 10 knots: %s', (_, decision, seconds, reason, secondsUntilDue) => {
  // The last beacon is at 0, so now equals the elapsed time in milliseconds.
  const verdict = shouldBeacon(decision, { speedKnots: 10, course: 30, now: seconds * 1000 });
  expect(verdict).toEqual({ shouldBeacon: reason !== 'not-due', reason, intervalSeconds: 468, secondsUntilDue });
});

test('the interval runs from the slow rate when parked to the fast one at speed', () => {
  // Between the limits the interval is 4680 / knots, so 5 gives 936; 4 and 80 get the fixed rates.
  expect([4, 5, 26, 52, 80].map((knots) => beaconInterval(knots))).toEqual([1800, 936, 180, 90, 90]);
});

test('two fixes give a speed only when the way between them is more than their error', () => {
  const from = { latitude: 50, longitude: 8, at: 0, accuracyMetres: 8 };
  // A degree of latitude is about 111,195 metres, so the point lies that many metres due north.
  const after = (metres: number, seconds: number) => ({ ...from, latitude: 50 + metres / 111_195, at: seconds * 1000 });
  expect(speedKnotsBetween(from, after(100, 10))).toBeCloseTo(19.4, 1);
  // 15.5 metres passes the minimum of 15 but not the summed error of 16; 1.5 seconds is under the
  // required two.
  expect([speedKnotsBetween(from, after(15.5, 10)), speedKnotsBetween(from, after(100, 1.5))]).toEqual([null, null]);
});

test('a blurred position stands in the middle of its square', () => {
  const heard = { latitude: 49.05, longitude: -72.05, ambiguity: 2 };
  const centre = ambiguityCentre(heard);
  // The centre lies half a minute, 1/120 degree, further from zero on each axis.
  expect(centre.latitude).toBeCloseTo(49.058333, 6);
  expect(centre.longitude).toBeCloseTo(-72.058333, 6);
  const exact = { ...heard, ambiguity: 0 };
  // Without ambiguity the same object comes back, not a copy.
  expect(ambiguityCentre(exact)).toBe(exact);
});

// A sign together with a hemisphere letter is refused, even where both mean south.
test.each([
  ['45.5N', 45.5],
  ['n 45,5', 45.5],
  ['45.5 s', -45.5],
  ['\u221245.5', -45.5],
  ['-45.5S', null],
  ['95N', null],
  ['12,5,5', null],
])('the latitude "%s" reads as %s', (typed, value) => {
  expect(readCoordinate(typed, 'latitude')).toEqual(value === null ? { kind: 'invalid' } : { kind: 'value', value });
});

test('typed decimals are read and tidied', () => {
  // Number() would read "1e3" as 1000 and an empty text as 0; the pattern refuses both first.
  expect(['12.', ',5', '-3.0', '1e3', '1 000', ''].map(parseDecimal)).toEqual([12, 0.5, -3, null, null, null]);
  expect([' 12,5 ', 'abc '].map(normalizeDecimalText)).toEqual(['12.5', 'abc']);
});
