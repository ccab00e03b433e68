/*
 * Drives the meter with a clock that the tests move by hand and a mock in place of the real
 * report, then checks the mock's calls and the stored JSON. Each call of startMeter stands for a
 * fresh start of the app: the new meter shares nothing with the former one but the file. Clock,
 * mock and file are reset after each test, so no count leaks into the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { TrafficSummary } from '../../foundation/reports/analytics';
import { stateFile } from '../../foundation/state/state-file';
import { rfHopLegs, TrafficMeter } from './traffic-meter';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const NOON = Date.parse('2031-03-29T12:00:00Z');
const file = stateFile('traffic-meter.json');

let now = NOON;
const report = vi.fn<(summary: TrafficSummary, time: number) => void>();
const startMeter = () => new TrafficMeter({ now: () => now, report });
const saved = () => JSON.parse(file.textSync());

afterEach(() => {
  now = NOON;
  report.mockClear();
  file.delete();
});

test('a day is summed up every hour and at its end, and each packet once', () => {
  const meter = startMeter();
  meter.meterRx(true);
  meter.meterTick(true);
  expect(saved()).toMatchObject({ day: '2031-03-29', rxRf: 1 });
  // The first tick has no earlier one to measure from, so these 59 ticks give 59 minutes. The even
  // ones from 2 to 58 are connected, which makes 29.
  for (let tick = 1; tick < 60; tick++) {
    now += MINUTE;
    meter.meterTick(tick % 2 === 0);
  }
  // Standing still that long is no running time.
  now += 2 * MINUTE;
  meter.meterTick(true);
  expect(report.mock.calls).toMatchObject([[{ rxRf: 1, minutes: 59, connectedMinutes: 29 }, now / 1000]]);
  expect(saved()).toMatchObject({ rxRf: 0, runningMs: 0, reportedAt: now });

  meter.meterRx(false);
  now = Date.parse('2031-03-30T00:00:10Z');
  meter.meterTick(true);
  // Twelve hours after noon less one second is 23:59:59 UTC, the end of the day that is summed up,
  // though the tick comes ten seconds after midnight.
  expect(report).toHaveBeenLastCalledWith(expect.objectContaining({ rxRf: 0, rxIs: 1 }), NOON / 1000 + 12 * 3600 - 1);
  now += HOUR - MINUTE;
  meter.meterTick(true);
  expect(report).toHaveBeenCalledTimes(2);
  expect(saved()).toMatchObject({ day: '2031-03-30', rxIs: 0 });
});

test('a station that starts again goes on counting; what it left of an earlier day is summed up', () => {
  const before = startMeter();
  for (let packet = 0; packet < 5; packet++) before.meterRx(true);
  // Loading rounds stored values down, so 40,000.7 comes back as 40,000, and the later 30,000
  // doesn't beat it.
  before.meterRfGeometry([40_000.7], 40_000.7);
  before.persistMeter();
  now += HOUR / 2;
  const after = startMeter();
  after.meterRfGeometry([], 30_000);
  after.meterRx(true);
  after.persistMeter();
  expect(saved()).toMatchObject({ rxRf: 6, rfLegM: 40_000, dxM: 40_000, reportedAt: NOON });

  now += 24 * HOUR;
  // The gap makes the meter load first, so the old day is reported with no gaps and this one
  // belongs to the new day.
  startMeter().meterGap();
  expect(report.mock.calls).toMatchObject([[{ rxRf: 6, dxKm: 40, gaps: 0 }, NOON / 1000 + 12 * 3600 - 1]]);
});

test.each([{ rxRf: -1 }, { gated: '3' }, { day: '2031-3-29' }])('a damaged file counts for nothing: %j', (damage) => {
  const meter = startMeter();
  meter.meterRx(true);
  meter.persistMeter();
  file.write(JSON.stringify({ ...saved(), ...damage }));
  const next = startMeter();
  next.meterTx(true);
  next.persistMeter();
  expect(saved()).toMatchObject({ rxRf: 0, txRf: 1 });
});

test('only ways that a vehicle and a signal can have gone are measured', () => {
  const meter = startMeter();
  // Some 11 km apart: a minute is too short for them, ten are not.
  meter.meterBeaconPosition(50, 8, now);
  // A refused leg still moves the last position on, so the next leg runs from 50.1 to 50.2.
  meter.meterBeaconPosition(50.1, 8, now + MINUTE);
  meter.meterBeaconPosition(50.2, 8, now + 11 * MINUTE);
  meter.persistMeter();
  expect(Math.round(saved().beaconM / 1000)).toBe(11);

  const at = (latitude: number) => ({ latitude, longitude: 8 });
  expect(rfHopLegs([at(50), null, at(51)])).toEqual([]);
  // The repeated point gives no leg, and 50.1 to 61 is over 1,200 km, beyond the limit of 1,000.
  expect(rfHopLegs([at(50), at(50), at(50.1), at(61)]).map((leg) => Math.round(leg / 1000))).toEqual([11]);
});
