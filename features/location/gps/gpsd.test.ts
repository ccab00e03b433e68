/*
 * Checks how gpsd addresses are read and how `GpsdTracker` turns the JSON lines of gpsd into fixes
 * and notes. The address table also sends each accepted address through its port id and back. The
 * tracker keeps state from line to line, so the order of `accept` calls and the times handed to
 * them, in milliseconds, decide what comes out.
 */
import { expect, test } from 'vitest';
import { gpsdAddressName, gpsdPortId, parseGpsdAddress, parseGpsdPortId } from './gpsd-address';
import { GpsdTracker } from './gpsd-reports';

// A port within the address wins over the separate one, and 2947 stands in where neither is given.
// A bare IPv6 address gets brackets, or its colons would run into the port's.
test.each([
  ['10.0.0.5', '', '10.0.0.5:2947'],
  ['10.0.0.5', '2948', '10.0.0.5:2948'],
  [' 10.0.0.5:3000 ', '2948', '10.0.0.5:3000'],
  ['gpsd://shack.local:2947/anything', '1', 'shack.local:2947'],
  ['fe80::1%eth0', '', '[fe80::1%eth0]:2947'],
  ['[fe80::1]:3000', '', '[fe80::1]:3000'],
  ['[fe80::1]:0', '', '[fe80::1]:2947'],
  ['10.0.0.5:0', '', null],
  ['10.0.0.5:99999', '', null],
  ['my shack', '', null],
  ['', '2947', null],
])('"%s" with the port "%s" is %s', (address, port, name) => {
  const read = parseGpsdAddress(address, port);
  expect(read && gpsdAddressName(read)).toBe(name);
  if (read) expect(parseGpsdPortId(gpsdPortId(read))).toEqual(read);
});

/**
 * The track of 360 is there on purpose: it has to come out as course 0.
 */
const TPV = { class: 'TPV', device: '/dev/a', mode: 3, lat: 48.1, lon: 11.6, altMSL: 520, speed: 2, track: 360 };

test.each([
  ['its own error', { eph: 4.2 }, { accuracyM: 4.2, accuracyMeasured: true }],
  ['errors to east and north', { eph: 0, epx: 3, epy: 4 }, { accuracyM: 5, accuracyMeasured: true }],
  ['no error', {}, { accuracyM: 7.5, accuracyMeasured: false, satellites: 8, course: 0, altitude: 520 }],
  ['no altitude', { mode: 2 }, { fixMode: '2d', altitude: null }],
  ['an altitude above the ellipsoid', { altMSL: undefined, altHAE: 567, geoidSep: 47 }, { altitude: 520 }],
  ['a simulated position', { status: 8 }, null],
  ['no fix', { mode: 1 }, null],
])('a report with %s', (_, members, expected) => {
  const tracker = new GpsdTracker();
  // The satellites and the dilution come only from this earlier line. Without an error in the
  // report itself, 1.5 times 5 m makes the 7.5 m expected above.
  tracker.accept(JSON.stringify({ class: 'SKY', device: '/dev/a', uSat: 8, hdop: 1.5 }), 0);
  const report = tracker.accept(JSON.stringify({ ...TPV, ...members }), 0);
  expect(report?.fromReceiver).toBe(true);
  if (expected) expect(report?.fix).toMatchObject(expected);
  else expect([report?.fix, tracker.hasFix]).toEqual([null, false]);
});

test('of several receivers the first with a fix is followed, until it has none for 5 seconds', () => {
  const tracker = new GpsdTracker();
  const fixFrom = (device: string, now: number) =>
    tracker.accept(JSON.stringify({ ...TPV, device }), now)?.fix !== null;
  // The calls run in this order on one tracker. At 5000 ms receiver a is still followed, at 5001
  // ms b takes over, and a is then refused because b has just had a fix.
  expect([fixFrom('a', 0), fixFrom('b', 5000), fixFrom('b', 5001), fixFrom('a', 5002)]).toEqual([
    true,
    false,
    true,
    false,
  ]);
});

test('what the first report of a second leaves out is as it was in the second before', () => {
  const tracker = new GpsdTracker();
  // `JSON.stringify` drops members that are undefined, so `first` really leaves out altitude and
  // track.
  const fixAt = (second: number, members: object) => {
    const time = new Date(second * 1000).toISOString();
    return tracker.accept(JSON.stringify({ ...TPV, time, ...members }), second * 1000)?.fix;
  };
  const first = { altMSL: undefined, track: undefined, speed: 30 };
  fixAt(1, first);
  fixAt(1, {});
  // The speed is 2 and not the report's own 30: without a track, speed and course are both taken
  // from the full report of second 1.
  expect(fixAt(2, first)).toMatchObject({ altitude: 520, speedMps: 2, course: 0 });
  // Four seconds on, nothing is carried over any more.
  expect(fixAt(6, first)).toMatchObject({ altitude: null, speedMps: 30, course: null });
});

/**
 * Six devices, as four are named and the rest counted.
 */
const DEVICES = ['1', '2', '3', '4', '5', '6'].map((path) => ({ path }));

test.each([
  [{ class: 'VERSION', release: '3.25\u0007\n' }, 'gpsd 3.25'],
  [{ class: 'DEVICES', devices: [] }, 'gpsd has no GPS receiver'],
  [
    { class: 'DEVICES', devices: [{ path: '/dev/a', driver: 'u-blox' }, 7] },
    'gpsd receivers: /dev/a (u-blox), unnamed',
  ],
  [{ class: 'DEVICES', devices: DEVICES }, 'gpsd receivers: 1, 2, 3, 4, and 2 more'],
  [{ class: 'ERROR' }, 'gpsd answered with an error: no reason given'],
  [{ class: 'PPS' }, undefined],
])('%o is noted as "%s"', (report, text) => {
  // A class without a note still gives an answer, unlike the lines below, which give null.
  const answer = new GpsdTracker().accept(JSON.stringify(report), 0);
  expect([answer?.fromReceiver, answer?.note?.text]).toEqual([false, text]);
});

test.each(['HTTP/1.1 400 Bad Request', '[1]', '{"class":1}', '{"class":'])('"%s" is none of its lines', (line) =>
  expect(new GpsdTracker().accept(line, 0)).toBeNull(),
);
