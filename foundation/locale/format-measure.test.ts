/*
 * Checks the measure formatters against fixed texts, with the great-circle functions supplying
 * real distances and bearings. The table of texts is computed while the tests are collected,
 * before one of them can switch the language.
 */
import { afterEach, expect, test } from 'vitest';
import { bearingDegrees, distanceKm } from '../great-circle';
import { bearingLabel, compassPoint, groupedNumber, rangeLabel, unitSystemForRegion, unitsFor } from './format-measure';
import { setLanguage } from './language';

// The language is shared module state, so the Japanese set by one test would otherwise reach the
// next.
afterEach(() => setLanguage('en'));

const metric = unitsFor('metric');
const imperial = unitsFor('imperial');
const knots = [unitsFor('metric', 'knots'), unitsFor('imperial', 'knots')];

test.each([
  [metric.distance(1234.56), '1,234.6 km'],
  [metric.distance(1234.56, { whole: true }), '1,235 km'],
  [imperial.distance(10), '6.2 mi'],
  [metric.altitude(-0.4), '0 m'],
  [imperial.altitude(100), '328 ft'],
  [metric.speed(10), '19 km/h'],
  [imperial.speed(10), '12 mph'],
  [metric.temperature(50), '10°C'],
  [imperial.temperature(49.5), '50°F'],
  [metric.wind(10), '16 km/h'],
  [knots.map((units) => units.speed(10)).join(), '10 kn,10 kn'],
  [knots.map((units) => units.wind(10)).join(), '16 km/h,10 mph'],
  [
    [0.56, 1.234, 123.4, 15678, 0.0234, -3, Number.NaN].map(metric.distanceApprox).join(),
    '0.6 km,1 km,120 km,16000 km,0.0 km,0 km,0 km',
  ],
  [groupedNumber(-0.04, 1), '0.0'],
  [groupedNumber(-1234567.891, 2), '-1,234,567.89'],
  [groupedNumber(0.125, 2), '0.13'],
])('%s', (shown, expected) => expect(shown).toBe(expected));

test('distance and direction between stations', () => {
  const berlin = { latitude: 52.52, longitude: 13.405 };
  const paris = { latitude: 48.8566, longitude: 2.3522 };
  expect(distanceKm(berlin, paris)).toBeCloseTo(877.5, 0);
  expect(bearingDegrees(berlin, paris)).toBeCloseTo(246.9, 0);
  // Half way round the equator the half chord is 1, so the result is half the circumference: 12742
  // × π / 2 ≈ 20015.
  expect(distanceKm({ latitude: 0, longitude: 0 }, { latitude: 0, longitude: 180 })).toBeCloseTo(20015, 0);
  // 22.5 is a tie and rounds up to NE; 337.5 rounds to index 8, which wraps to N; NaN falls back
  // to N.
  expect([22.5, 337.5, -10, 359, Number.NaN].map(compassPoint)).toEqual(['NE', 'N', 'N', 'N', 'N']);
  setLanguage('ja');
  expect(rangeLabel(metric.distance(877.5), bearingLabel(berlin, paris))).toBe('南西 877.5 km');
});

test('regions and their units', () => {
  expect([' us ', 'LR', '', null, undefined, 'GB'].map(unitSystemForRegion)).toEqual([
    'imperial',
    'imperial',
    'imperial',
    'imperial',
    'imperial',
    'metric',
  ]);
});
