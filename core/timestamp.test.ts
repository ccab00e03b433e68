/*
 * Checks how timestamps and NMEA sentences turn into instants, with the current time passed in so
 * that results never depend on the clock. The timestamp tests go from texts that need a date
 * filled in, through valid ones that name no instant, to texts that are refused. The NMEA tests
 * then read two sentences for one position and break them in turn to get each error.
 */
import { expect, test } from 'vitest';
import { parseNmea } from './nmea';
import { parseTimestamp } from './timestamp';

const NEW_YEAR = Date.UTC(2026, 0, 1, 0, 5);

// Five minutes into the year, the nearest instant often lies in the old one: day 30 is two days
// back in December but 29 days ahead in January.
test.each([
  ['312358z', '2025-12-31T23:58'],
  ['010010z', '2026-01-01T00:10'],
  ['300000z', '2025-12-30T00:00'],
  ['235900h', '2025-12-31T23:59'],
  ['000600h', '2026-01-01T00:06'],
  ['12312359', '2025-12-31T23:59'],
  ['01010001', '2026-01-01T00:01'],
])('places %s near the moment it was heard', (text, instant) => {
  expect(parseTimestamp(`${text}...`, NEW_YEAR)).toEqual({ length: text.length, date: Date.parse(`${instant}Z`) });
});

// February has no 31st, so only its neighbours compete: 31 January is 27 days back, 31 March 32
// days ahead.
test('a day that this month lacks lies in a neighbouring one', () => {
  expect(parseTimestamp('310000z', Date.UTC(2026, 1, 27))?.date).toBe(Date.UTC(2026, 0, 31));
});

// A result with a length but no date still tells the caller how many characters to skip. For 29
// February, the years 2025 to 2027 are tried and none has that day.
test.each([
  ["the sender's own time zone", '092345/', 7],
  ['a tracker without a clock', '000000z', 7],
  ['29 February, far from a leap year', '02291200', 8],
])('gives no instant for %s', (_, text, length) => {
  expect(parseTimestamp(text, NEW_YEAR)).toEqual({ length });
});

// The minutes in "010060/" are refused even though a local time would give no instant anyway,
// because ranges are checked before the zone.
test.each(['', '12345z', '320000z', '012400z', '010060/', '240000h', '13010000', '1234567'])(
  'finds no timestamp in "%s"',
  (text) => expect(parseTimestamp(text, NEW_YEAR)).toBeNull(),
);

const RMC = '$GPRMC,123519,A,4807.038,N,01131.000,E,022.4,084.4,230394,003.1,W';
const GGA = '$GPGGA,123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,';

test('reads GPS sentences', () => {
  const position = {
    latitude: expect.closeTo(48.1173, 6),
    longitude: expect.closeTo(11.516667, 6),
    ambiguity: 0,
    symbol: { table: '/', code: '/' },
  };
  const motion = { speed: 22.4, course: 84 };
  const measured = { ok: true, position, courseSpeed: motion, timestamp: Date.UTC(1994, 2, 23, 12, 35, 19) };
  expect(parseNmea(`${RMC}*6A \r\n`, NEW_YEAR)).toEqual(measured);
  expect(parseNmea(RMC, NEW_YEAR)).toEqual(measured);
  // GGA carries a time but no date. 12:35:19 lies about 11.5 hours back on 31 December and 12.5
  // hours ahead on 1 January, so the earlier day wins.
  expect(parseNmea(`${GGA}*47`, NEW_YEAR)).toEqual({
    ok: true,
    position,
    courseSpeed: { altitude: 545.4 },
    timestamp: Date.UTC(2025, 11, 31, 12, 35, 19),
  });
  expect(parseNmea('$GNRMC,,A,4807,S,01131,W,0.0,0.0,,', NEW_YEAR)).toMatchObject({
    position: { latitude: expect.closeTo(-48.116667, 6), longitude: expect.closeTo(-11.516667, 6) },
    courseSpeed: { speed: 0 },
  });
});

test.each([
  [`${RMC}*6B`, 'NMEA checksum mismatch'],
  ['$GPGSVXYZ1,1', 'unsupported NMEA sentence "GPGSVXYZ"'],
  [GGA.replace('E,1', 'E,0'), 'NMEA GGA reports no fix'],
  [GGA.replace('4807.038', '480.7038'), 'unparseable NMEA GGA coordinates'],
  [RMC.replace('A,', 'V,'), 'NMEA RMC reports no fix'],
  [RMC.replace('01131', '01161'), 'unparseable NMEA RMC coordinates'],
])('"%s" gives no position', (sentence, error) => {
  expect(parseNmea(sentence, NEW_YEAR)).toEqual({ ok: false, error });
});
