/*
 * Checks the rules for alerts, picks, leads and days, and the geometry of the sky chart, on passes
 * and tracks made by hand. No orbit is computed, so the expected values follow from the numbers in
 * each test.
 */
import { expect, test } from 'vitest';
import { asSkyLine, nearestIndex, skyPath, travelAngle } from '../sky/sky-chart';
import type { IssPass } from './iss-pass';
import { groupPassesByDay, normalizeAlertLeads, passesToAlert, toggleAlertLead, togglePick } from './pass-alerts';

/**
 * Month 5 is June. The parts are read as local time, as minuteOfDay does, so the window tests
 * don't depend on the time zone of the machine.
 */
const localTime = (hour: number, minute: number) => new Date(2026, 5, 1, hour, minute).getTime();

function passAt(riseAt: number, maxElevation = 40): IssPass {
  return { riseAt, maxAt: riseAt + 1, setAt: riseAt + 2, maxElevation, riseAzimuth: 0, maxAzimuth: 0, setAzimuth: 0 };
}

test('a window across midnight, a least elevation, and picks that pass both by', () => {
  const settings = { enabled: true, minElevation: 20, fromMinute: 22 * 60, untilMinute: 6 * 60, picks: [] };
  const now = localTime(0, 0);
  const passes = [
    passAt(now),
    passAt(localTime(5, 59)),
    passAt(localTime(6, 0)),
    passAt(localTime(23, 30)),
    passAt(localTime(23, 50), 4),
  ];
  const [, early, six, late, low] = passes;
  // The first pass rises at now and not after it, 6:00 is the excluded end of the window, and the
  // last one peaks at 4 degrees, below 20.
  expect(passesToAlert(passes, settings, now)).toEqual([early, late]);
  const picks = [six!.riseAt + 180_000, low!.riseAt - 180_001];
  // With alerts off only picks count. One that lies 180,000 ms from the rise still means the pass,
  // and one at 180,001 doesn't.
  expect(passesToAlert(passes, { ...settings, enabled: false, picks }, now)).toEqual([six]);
});

test('a press picks a pass, another drops it with every pick that meant it', () => {
  const pass = passAt(10_000_000);
  // The pick at 1 has just run out: 1 + 3,600,000 is not greater than now.
  const picked = togglePick([20_000_000, 1], pass, 3_600_001);
  expect(picked).toEqual([10_000_000, 20_000_000]);
  // 10,100,000 is 100 seconds from the rise, so it means the same pass and goes too.
  expect(togglePick([...picked, 10_100_000], pass, 3_600_001)).toEqual([20_000_000]);
});

test('leads are whole minutes, largest first, and never none', () => {
  // 400 is cut to 180, 0 raised to 1 and 2.4 rounded to 2, while the string is dropped.
  expect(normalizeAlertLeads([30, 5, 5, 0, 400, 2.4, 'x'])).toEqual([180, 30, 5, 2, 1]);
  // The older lead steps in when no array is stored. An empty array gets the default instead.
  expect([normalizeAlertLeads(undefined, 10), normalizeAlertLeads([]), toggleAlertLead([5], 5)]).toEqual([
    [10],
    [5],
    [5],
  ]);
});

test('passes before and after midnight stand under two days', () => {
  // Hour 24 rolls over to 0:10 of the next day.
  expect(groupPassesByDay([passAt(localTime(23, 50)), passAt(localTime(24, 10))])).toHaveLength(2);
});

test('a pass is drawn over the disc of the sky', () => {
  const track = [
    { at: 0, azimuth: 270, elevation: 0 },
    { at: 10_000, azimuth: 0, elevation: 90 },
    { at: 20_000, azimuth: 90, elevation: -3 },
  ];
  // The last point, 3 degrees below the horizon, is drawn on the rim.
  expect(skyPath(track, 90, 100)).toBe('M10.0 100.0L100.0 100.0L190.0 100.0');
  // 15,000 is equally far from two points, and the earlier one wins.
  expect([nearestIndex(track, 15_000), nearestIndex([], 0)]).toEqual([1, -1]);
  expect(travelAngle(track, 1, 90, 100)).toBeCloseTo(0);
  expect(travelAngle(track.slice(0, 1), 0, 90, 100)).toBeNull();
  expect([0, 15, 12, '10', undefined].map(asSkyLine)).toEqual([0, 15, 10, 10, 10]);
});
