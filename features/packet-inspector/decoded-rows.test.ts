/*
 * Pins the wording and arithmetic behind the packet inspector and its neighbours, from decoded
 * rows and path notes to hex dumps, repeat labels and capture names. Several tests send a raw
 * packet line through the parser and compare the outcome as plain strings, so a changed label,
 * order or rounding fails here. The weather and telemetry tests skip the parser and hand over
 * ready-made readings, which shows the units those helpers expect. Times are fixed in UTC, so
 * those results don't depend on the zone of the machine.
 */
import { expect, test } from 'vitest';
import { parseLine, type Weather } from '../../core';
import { unitsFor } from '../../foundation/locale/format-measure';
import type { StoredPacket, TelemetryDefinitionSet } from '../../storage';
import { captureFileName } from '../packets/log/capture-file-name';
import { copyLine, copyOffsetLabel, heardCount } from '../packets/packet-copies';
import { OWN_VENDOR } from '../stations/device-label';
import { worldPacket } from '../world/world-lines';
import { decodedRows } from './decoded-rows';
import { hexDump } from './hex-dump';
import { packetFields } from './packet-fields';
import { telemetryRows } from './telemetry-rows';
import { weatherRows } from './weather-rows';

const metric = unitsFor('metric');
const imperial = unitsFor('imperial');
/**
 * Joins label, value and note with bars and leaves out an absent note, so an expected row reads as
 * one string. The fixed receive time, 14:00 UTC on 1 May 2024, supplies the year and month that a
 * day-hour-minute stamp lacks.
 */
const rowsOf = (line: string) =>
  decodedRows(parseLine(line, Date.UTC(2024, 4, 1, 14))!, imperial).map(({ label, value, note }) =>
    [label, value, note].filter(Boolean).join(' | '),
  );

test('tells what a packet says, row by row', () => {
  // The stamp 011345z is day 01 at 13:45 UTC. 4903.50N is 49 + 3.5/60 = 49.05833 degrees, and west
  // comes out negative. A speed of 036 is in knots, so it shows as 41 mph. The comment row is
  // matched loosely, by its label and closing words.
  expect(rowsOf('N1CALL>APRS:/011345z4903.50N/07201.75W>088/036/A=001234PHG5132 on the road')).toEqual([
    'Type | position · data type "/"',
    'Stamped | 2024-05-01 13:45 UTC',
    'Symbol | /> | Car',
    'Position | 49.05833, -72.02917',
    'Course | 88° · 41 mph',
    'Altitude | 1234 ft',
    expect.stringMatching(/^Comment \| .*on the road/),
  ]);
  // The addressee is padded to nine characters on the air and shown without the padding. An ack
  // gives an id but no text row.
  expect(rowsOf('N1CALL>APRS::N2CALL   :ack12')).toEqual([
    'Type | message · data type ":"',
    'Addressee | N2CALL',
    'Msg ID | 12 | the recipient acks this exact id',
  ]);
  // A definition has 13 places, five analog channels and eight bits, so two names leave eleven
  // dashes.
  expect(rowsOf('N1CALL>APRS::N1CALL   :PARM.Battery,Solar').at(-1)).toBe(
    `Defines | PARM · Battery, Solar${', —'.repeat(11)} | telemetry labels for N1CALL`,
  );
});

// Pressure comes in tenths of a hectopascal, rain in hundredths of an inch, snow in whole inches
// and wind in mph. Thus rain of 120 is 1.20 in, or 30.5 mm. A rain total of 0 is a reading and
// keeps its line.
test.each<[Weather, string, string]>([
  [{ windGust: 30 }, 'Wind: gusts 30 mph', 'Wind: gusts 48 km/h'],
  [{ windSpeed: 12, windDirection: 270 }, 'Wind: 12 mph · from 270° W', 'Wind: 19 km/h · from 270° W'],
  [
    { pressure: 10132, snowfall: 2 },
    'Pressure: 1013.2 hPa; Snow: 2.00 in last 24 h',
    'Pressure: 1013.2 hPa; Snow: 50.8 mm last 24 h',
  ],
  [
    { rainLastHour: 5, rainLast24Hours: 120, rainSinceMidnight: 0 },
    'Rain: 0.05 in last hour\n1.20 in last 24 h\n0.00 in since midnight',
    'Rain: 1.3 mm last hour\n30.5 mm last 24 h\n0.0 mm since midnight',
  ],
])('words the weather %o', (weather, inImperial, inMetric) => {
  // Rows are joined with a semicolon, while the line breaks in the rain case lie inside the value
  // of a single row.
  const text = (units: typeof metric) => weatherRows(weather, units).map(({ label, value }) => `${label}: ${value}`);
  expect([text(imperial).join('; '), text(metric).join('; ')]).toEqual([inImperial, inMetric]);
});

test('scales and names telemetry as its station says', () => {
  const report = { sequence: 1, analog: [128, null, 125], digital: [true, false, true] };
  // The silent second channel is left out, yet the third keeps its own number. The bits are
  // written in order as ones and zeros.
  expect(telemetryRows(report, null).map(({ label, value }) => [label, value])).toEqual([
    ['Channel 1', '128'],
    ['Channel 3', '125'],
    ['Bits', '101'],
  ]);
  // Names run through the five analog channels first and the bits after them, so Door is bit 1 and
  // Fan bit 2. The equation gives 128 × 0.1 = 12.8 V. Channel 3 has a unit but no equation and
  // keeps its number. Of the set bits 1 and 3 only the first has a name, so the note lists Door
  // alone.
  const definitions = {
    names: ['Battery', null, null, null, null, 'Door', 'Fan', null],
    units: ['V', null, 'pkt'],
    equations: [{ a: 0, b: 0.1, c: 0 }],
  } as unknown as TelemetryDefinitionSet;
  expect(telemetryRows(report, definitions)).toEqual([
    { label: 'Battery', value: '128 → 12.8 V' },
    { label: 'Channel 3', value: '125 → 125 pkt' },
    { label: 'Bits', value: '101', note: 'set: Door' },
  ]);
});

test.each([
  ['Q0DIGI*,WIDE2-1,qAR,Q0GATE', /^\* = that hop repeated it$/],
  ['WIDE2-1,qAR,Q0GATE', /^no \* .* Q0GATE is the IGate/],
  ['TCPIP*,qAC,T2FAKE', undefined],
])('says of the path %s who repeated the packet', (path, note) => {
  const about = { units: metric, formatTime: String, device: null, definitions: null, from: null };
  const fields = packetFields(worldPacket(`N1CALL>APRS,${path}:>Hi`, 0)!, null, about);
  const told = fields.find(({ label }) => label === 'Path')?.note;
  // An undefined expectation passes through as it is and demands that the path has no note at all.
  expect(told).toEqual(note && expect.stringMatching(note));
});

test('calls what sent a packet by the name that its station has everywhere', () => {
  const info = {
    vendor: OWN_VENDOR,
    model: 'Quilvane (Linux)',
    os: null,
    deviceClass: null,
    className: 'Desktop software',
    matched: '',
  };
  const about = {
    units: metric,
    formatTime: String,
    device: { info, fromComment: false },
    definitions: null,
    from: null,
  };
  const packet = worldPacket('N1CALL>APRS:>Hi', 0)!;
  expect(packetFields(packet, null, about).find(({ label }) => label === 'TOCALL')?.note).toBe(
    'Quilvane (Linux) · Desktop software',
  );
});

test('dumps bytes in lines that stay aligned', () => {
  // Fifteen bytes make one full line and one of seven, whose hexadecimal part is padded so that
  // the characters start in the same column. The byte b0 is not printable ASCII and shows as a
  // dot.
  expect(hexDump('SRC01>APRS:>Hi\xb0')).toBe(
    '0000  53 52 43 30 31 3e 41 50  SRC01>AP\n0008  52 53 3a 3e 48 69 b0     RS:>Hi.',
  );
  expect(hexDump('')).toBe('');
});

test('tells how often and how late a packet was heard again, and by which way', () => {
  // One copy of a packet from elsewhere means it was heard twice. For our own packet the sending
  // isn't a hearing, so only the copy counts.
  expect(
    [{}, { copies: 1 }, { copies: 1, sentByUs: true }].map((copied) => heardCount(copied as StoredPacket)),
  ).toEqual([0, 2, 1]);
  // A copy stamped before the first hearing counts as no delay. Tenths are shown below 10 seconds,
  // whole seconds below 120 and rounded minutes from there on, so 150 seconds gives 3 minutes.
  expect([-5, 9900, 10_000, 119_000, 120_000, 150_000].map(copyOffsetLabel).join()).toBe(
    '+0.0s,+9.9s,+10s,+119s,+2m,+3m',
  );
  // The payload contains a colon of its own, so the header has to be split off at the first colon
  // only.
  const packet = { raw: 'N1CALL>APRS,WIDE1-1:>a:b', source: 'N1CALL', destination: 'APRS' };
  expect(copyLine(packet, { path: 'Q0DIGI*', qConstruct: 'qAR', igate: 'Q0GATE' })).toBe(
    'N1CALL>APRS,Q0DIGI*,qAR,Q0GATE:>a:b',
  );
  expect(copyLine(packet, { path: '', qConstruct: null, igate: null })).toBe('N1CALL>APRS:>a:b');
});

test('names a capture after its station and the date in UTC', () => {
  // At 23:00 UTC it is already the next day further east, which would expose a file name built
  // from the local date.
  const time = Date.UTC(2025, 2, 14, 23);
  expect(captureFileName(time, 'N0/CALL-9 ', 'filtered')).toBe('quilvane-packets-N0CALL-9-filtered-2025-03-14.ndjson');
  expect(captureFileName(time, '')).toBe('quilvane-packets-2025-03-14.ndjson');
});
