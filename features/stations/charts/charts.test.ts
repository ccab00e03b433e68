/*
 * Checks the pure functions behind the charts, with no rendering: axes, ticks and curves first,
 * then the series made from weather and telemetry packets. Times are small multiples of a minute
 * counted from 0, so the expected values can be worked out by hand. Packets go in as raw text, so
 * parsing, sorting and scaling are tested together.
 */
import { expect, test } from 'vitest';
import { unitsFor } from '../../../foundation/locale/format-measure';
import type { StoredPacket } from '../../../storage';
import { curveFor, type Dot, nearestTo, niceTicks, runsOf, valueAxis, withoutHidden } from './chart-geometry';
import {
  analogSeries,
  bitReported,
  bitSpans,
  channelIsPadding,
  telemetrySamples,
  telemetryValue,
} from './telemetry-series';
import { cardinal, weatherSamples, weatherSeries } from './weather-series';

const MINUTE = 60_000;

/**
 * Puts the readings one minute apart, starting at 0, so the position of a value gives its time.
 */
function series(...values: readonly number[]) {
  return values.map((value, index) => ({ at: index * MINUTE, value }));
}

test.each<[values: number[], options: { flatBand: number; floor?: number }, axis: number[], ticks: number[]]>([
  [[12, 18], { flatBand: 1 }, [11.4, 18.6], [12.5, 15, 17.5]],
  [[0, 100], { flatBand: 1, floor: 0 }, [0, 110], [0, 50, 100]],
  [[5], { flatBand: 1 }, [3.8, 6.2], [4, 5, 6]],
  [[0, 0], { flatBand: 0.1, floor: 0 }, [0, 0.12], [0, 0.05, 0.1]],
  [[-3, 3], { flatBand: 1 }, [-3.6, 3.6], [-2.5, 0, 2.5]],
  [[], { flatBand: 1 }, [-0.1, 1.1], [0, 0.5, 1]],
])('%j have room on their axis, with lines at round values', (values, options, [bottom, top], ticks) => {
  const axis = valueAxis(series(...values), options);
  expect(axis.bottom).toBeCloseTo(bottom!);
  expect(axis.top).toBeCloseTo(top!);
  const lines = niceTicks(axis);
  expect(lines).toHaveLength(ticks.length);
  for (const [index, tick] of ticks.entries()) expect(lines[index]).toBeCloseTo(tick);
});

test('an axis with one round value has lines at its ends and in its middle', () => {
  expect(niceTicks({ bottom: 0.5, top: 3.75 })).toEqual([0.5, 2.125, 3.75]);
});

// Near 3e18 neighbouring doubles are 512 apart, so adding a flatBand of 1 changes nothing. The
// axis must still have some height, and the search for ticks must still come to an end.
test.each([[[3e18, 3e18 + 512]], [[3e18, 3e18]]])(
  'readings too large to count in ones have an axis too: %j',
  (values) => {
    const axis = valueAxis(series(...values), { flatBand: 1 });
    expect(axis.top).toBeGreaterThan(axis.bottom);
    expect(niceTicks(axis).length).toBeLessThan(10);
  },
);

test('a line ends where the readings pause', () => {
  // The pauses are 45, 45 and 45.1 minutes: one of exactly the limit keeps the line whole, a
  // longer one breaks it.
  const points = [0, 45, 90, 135.1].map((minutes) => ({ at: minutes * MINUTE, value: 1 }));
  expect(runsOf(points, 45 * MINUTE).map((run) => run.length)).toEqual([3, 1]);
});

test('a curve never leaves the height between two readings', () => {
  // The squared index spaces the dots unevenly, and the heights include a peak, a flat stretch and
  // a steep fall, where a smooth curve would overshoot most easily.
  const dots: Dot[] = [50, 10, 12, 12, 90, 0, 1].map((y, index) => ({ x: index ** 2, y }));
  // Takes the heights of both control points and of the end from each curve command. A Bézier
  // curve stays within the hull of its points, so it is enough to check these.
  const steps = [...curveFor(dots).matchAll(/C\S+?,(\S+) \S+?,(\S+) \S+?,([\d.]+)/g)];
  expect(steps).toHaveLength(6);
  for (const [index, [, ...heights]] of steps.entries()) {
    const [from, to] = [dots[index]!.y, dots[index + 1]!.y].sort((a, b) => a - b);
    for (const y of heights.map(Number)) {
      // Coordinates are written with one decimal, so rounding may move them by up to 0.05.
      expect(y).toBeGreaterThanOrEqual(from! - 0.05);
      expect(y).toBeLessThanOrEqual(to! + 0.05);
    }
  }
  // Two dots make a straight line, not a curve.
  expect(curveFor(dots.slice(0, 2))).toBe('M0.0,50.0L1.0,10.0');
});

test('a line of 50,000 readings keeps its outline with a few for each column of the screen', () => {
  // The dots cover 500 columns with 100 in each, and a single peak of 99 stands among values from
  // 0 to 6.
  const dots = Array.from({ length: 50_000 }, (_, index) => ({ x: index / 100, y: index === 31_415 ? 99 : index % 7 }));
  const kept = withoutHidden(dots);
  expect(kept.length).toBeLessThanOrEqual(4 * 500);
  // Objects are compared by identity here, so the peak has to be the very same dot, not a copy or
  // an average.
  expect(kept).toContain(dots[31_415]);
  expect([kept[0], kept.at(-1)]).toEqual([dots[0], dots.at(-1)]);
  // Every hundredth dot leaves one for each column, and then nothing may be dropped.
  const few = dots.filter((_, index) => index % 100 === 0);
  expect(withoutHidden(few)).toEqual(few);
});

test('between two readings the cursor reads the first one', () => {
  const points = series(1, 2, 3);
  expect(nearestTo(points, 0.5 * MINUTE)).toBe(points[0]);
  expect(nearestTo(points, 0.6 * MINUTE)).toBe(points[1]);
  expect(nearestTo([], 0)).toBeNull();
});

/**
 * The cast hides that the other fields are absent, so a tested function that reads one of them
 * gets undefined.
 */
const heard = (raw: string, receivedAt: number) => ({ raw, receivedAt }) as StoredPacket;

test('weather is charted in the units of the operator, each quantity from the reports that have it', () => {
  // The underscore at the end marks a weather station, but the last report below has it too and
  // carries no weather, so it has to be dropped.
  const position = 'N7WX>APRS,TCPIP*:!5006.00N/00842.00E_';
  const samples = weatherSamples([
    heard(`${position}090/010g020t050r010b10132`, 2 * MINUTE),
    heard('N7WX>APRS:>not the weather', MINUTE),
    heard(`${position}180/000t032h00`, 0),
    heard(`${position}PHG5130 On the hill`, 3 * MINUTE),
  ]);
  // The reports went in out of order and come out with the oldest first.
  expect(samples.map(({ at }) => at)).toEqual([0, 2 * MINUTE]);
  const metric = weatherSeries(samples, unitsFor('metric'));
  expect(metric.temperature).toEqual([
    { at: 0, value: 0 },
    { at: 2 * MINUTE, value: 10 },
  ]);
  // 10 mph are 16.09344 km/h. In the same way 50 °F became 10 °C above, and a tenth of an inch of
  // rain is 2.54 mm below.
  expect(metric.windSpeed.map(({ value }) => value)).toEqual([0, 16.09344]);
  // The report at 0 names 180 degrees but a speed of 0, and calm air has no direction.
  expect(metric.windDirection).toEqual([{ at: 2 * MINUTE, value: 90 }]);
  expect(metric.rain).toEqual([{ at: 2 * MINUTE, value: 2.54 }]);
  expect(metric.pressure).toEqual([{ at: 2 * MINUTE, value: 1013.2 }]);
  // Two digits can't hold 100, so h00 stands for it.
  expect(metric.humidity).toEqual([{ at: 0, value: 100 }]);
  expect(weatherSeries(samples, unitsFor('imperial')).rain).toEqual([{ at: 2 * MINUTE, value: 0.1 }]);
});

// Each of the eight points covers 45 degrees and includes its lower edge: 22.5 is already NE, and
// 337.5 is N again. Negative angles wrap around, and NaN gives N instead of undefined.
test.each([
  [22.4, 'N'],
  [22.5, 'NE'],
  [337.5, 'N'],
  [-10, 'N'],
  [Number.NaN, 'N'],
])('%d degrees are %s', (degrees, point) => expect(cardinal(degrees)).toBe(point));

test('telemetry is scaled as its station says, and channels without any use are left out', () => {
  const report = (at: number, values: string) => heard(`N5DIGI>APRS:T#001,${values}`, at);
  // The newer report comes first, and its x means that the second channel has no reading there,
  // which is not the same as 0.
  const samples = telemetrySamples([report(MINUTE, '100,x,000,000,000,1010'), report(0, '50,7,000,000,000,0010')]);
  const definitions = {
    callsign: 'N5DIGI',
    names: [null, null, null, 'Rx', ...Array(9).fill(null)],
    units: Array(13).fill(null),
    equations: [{ a: 0, b: 0.1, c: 1 }, ...Array(4).fill({ a: 0, b: 1, c: 0 })],
    bitSense: [],
    projectTitle: null,
    namesAt: 0,
    unitsAt: null,
    equationsAt: 0,
    bitsAt: null,
  };
  const channels = [0, 1, 2, 3].map((channel) => analogSeries(samples, channel, definitions));
  // The first channel is scaled by 0.1 and moved by 1, so 50 gives 6 and 100 gives 11.
  expect(channels.map((points) => points.map(({ value }) => value))).toEqual([[6, 11], [7], [0, 0], [0, 0]]);
  // The third and fourth channels both hold only zeros, but the fourth has a name, and that keeps
  // it.
  expect(channels.map((points, channel) => channelIsPadding(points, channel, definitions))).toEqual([
    false,
    false,
    true,
    false,
  ]);
  // A bit that was sent counts as reported even if it was off each time, like bit 3. The reports
  // carry four bits, so bit 4 is missing.
  expect([0, 3, 4].map((bit) => bitReported(samples, bit))).toEqual([true, true, false]);
});

test('a bit is on from report to report, and unknown where it changed or the reports paused', () => {
  const reports = [
    [0, 1],
    [30, 1],
    [60, 1],
    [90, 0],
    [100, 1],
    [150, 1],
  ] as const;
  const samples = telemetrySamples(
    reports.map(([minutes, bit]) => heard(`N5DIGI>APRS:T#1,0,0,0,0,0,${bit}`, minutes * MINUTE)),
  );
  // Half an hour between equal reports is bridged, 50 minutes are not. The ten minutes from 90 to
  // 100 belong to no span, because the bit changed somewhere within them.
  expect(bitSpans(samples, 0).map(({ from, to, on }) => [from / MINUTE, to / MINUTE, on])).toEqual([
    [0, 60, true],
    [90, 90, false],
    [100, 100, true],
    [150, 150, true],
  ]);
});

// The larger the reading, the fewer its decimals. The last row rounds a half away from zero, where
// Math.round would give -1234.
test.each([
  [2.5, '2.5'],
  [7, '7'],
  [7.256, '7.26'],
  [150, '150.0'],
  [-1234.5, '-1235'],
])('a reading of %d shows as %s', (value, text) => expect(telemetryValue(value)).toBe(text));
