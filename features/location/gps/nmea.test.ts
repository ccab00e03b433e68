/*
 * Follows NMEA from raw text to the speed worked out between two positions. Tables check the
 * checksum and the parser line by line, then one tracker is led through a run of seconds in which
 * each step depends on what it heard before. The last table turns fixes into location objects and
 * compares two of them. `nmea` frames each body as a sentence, so the cases need no checksums of
 * their own.
 */
import { expect, test } from 'vitest';
import { latin1ToBytes, nmeaSentence as nmea } from '../../../core';
import { speedKnotsBetween } from '../../beacon/smart-beaconing';
import { timedPoint } from '../own-position';
import { NmeaReader } from './gps-readers';
import { NmeaFixTracker } from './nmea-fixes';
import { nmeaChecksumOk, parseNmeaSentence } from './nmea-sentences';
import { gpsLocationObject } from './receiver-fix';

/**
 * 48° 8.75′ is 48.145833° and 11° 37.5′ is 11.625°.
 */
const PLACE = '4808.7500,N,01137.5000,E';
const GGA = `GPGGA,120000,${PLACE},1,09,1.2,520.0,M,47.0,M,,`;

// Case of the checksum and space around the line don't matter. The changed digit fails because the
// checksum was made before it, and the long text fails by its length alone.
test.each([
  [nmea(GGA), true],
  [` ${nmea(GGA).replace(/..$/, (sum) => sum.toLowerCase())} \r\n`, true],
  [`${nmea(GGA)}0`, false],
  [nmea(GGA).replace('48', '49'), false],
  [nmea(`GPTXT,${'x'.repeat(120)}`), false],
  ['$GPGGA', false],
])('"%s" is a whole sentence: %s', (line, isWhole) => expect(nmeaChecksumOk(line)).toBe(isWhole));

test.each([
  ['a talker of all systems', GGA.replace('GP', 'GN'), { quality: 1, satellites: 9, hdop: 1.2, altitude: 520 }],
  ['a receiver without a fix', 'GPGGA,120000,,,,,0,00,99.9,,M,,M,,', { quality: 0, point: null }],
  ['a maker’s own sentence', 'PGRME,15.0,M,45.0,M,25.0,M', null],
  ['another talker', GGA.replace('GP', 'XX'), null],
  ['three digits for 49°', GGA.replace('4808.7500', '491.5'), null],
  ['60 minutes', GGA.replace('4808.7500', '4860.0'), null],
  ['RMC with speed and course', `GPRMC,120000,A,${PLACE},10.0,360.0,010180,,`, { valid: true, course: 0 }],
  ['a date of the next century', `GPRMC,120000,A,${PLACE},,,311279,,`, { dateUtcMs: Date.UTC(2079, 11, 31) }],
  ['a fix that the receiver doubts', `GPRMC,120000,A,${PLACE},,,010180,,,N`, { valid: false }],
  ['an unknown dilution', 'GPGSA,A,3,,,,,,,,,,,,,99.0,99.0,1.5', { mode: 3, hdop: null, vdop: 1.5 }],
])('%s', (_, body, expected) => {
  // The checksum is right in each case, so a null comes from the talker, the kind or the position.
  const sentence = parseNmeaSentence(nmea(body));
  if (expected) expect(sentence).toMatchObject(expected);
  else expect(sentence).toBeNull();
});

test('a sentence is heard right behind what a receiver says in its binary language', () => {
  // These 152 characters hold no line end and exceed `LONGEST_SENTENCE`, so the sentence must be
  // found within an overlong line.
  const binary = `\u00b5b${'\u0000'.repeat(150)}`;
  expect(new NmeaReader().read(latin1ToBytes(`${binary}${nmea(GGA)}\r\n`))).toHaveLength(1);
});

test('GGA and RMC of one second make one fix, as soon as both are known to come', () => {
  const tracker = new NmeaFixTracker();
  const take = (body: string) => tracker.accept(parseNmeaSentence(nmea(body))!);
  const gga = (time: string) => take(GGA.replace('120000', time));
  const rmc = (time: string) => take(`GPRMC,${time},A,${PLACE},10.0,90.0,261226,,,A`);

  expect(gga('120000')).toMatchObject({ altitude: 520, speedMps: null, accuracyM: 6, accuracyMeasured: false });
  // The GGA alone already gave the fix of this second. From here on the tracker knows of both
  // kinds and waits.
  expect(rmc('120000')).toBeNull();
  expect(gga('120001')).toBeNull();
  expect(rmc('120001')).toMatchObject({
    latitude: 48 + 8.75 / 60,
    longitude: 11.625,
    speedMps: 5.144444444444445,
    course: 90,
    utcMs: Date.UTC(2026, 11, 26, 12, 0, 1),
  });
  // A second of which one half got lost is told when the next one begins.
  expect(gga('120002')).toBeNull();
  // This is the fix of 12:00:02, whose RMC never came; 12:00:03 is still waiting for its own.
  expect(gga('120003')).toMatchObject({ altitude: 520, speedMps: null });

  // 1.5 seconds from the fix, so it counts: errors of 3 m and 4 m make 5 m. The 7 m for the
  // altitude is dropped, as the GSA below says 2D.
  take('GPGST,120004.5,,,,,3.0,4.0,7.0');
  take('GPGSA,A,2,,,,,,,,,,,,,2.0,1.5,1.8');
  expect(rmc('120003')).toMatchObject({ fixMode: '2d', accuracyM: 5, accuracyMeasured: true, altitudeAccuracyM: null });
  gga('120010');
  // Now 5.5 seconds away, the estimate is passed over. The GGA's dilution of 1.2 goes before the
  // GSA's 1.5, which gives 6 m and not 7.5.
  expect(rmc('120010')).toMatchObject({ accuracyM: 6, accuracyMeasured: false });

  take('GPGGA,120011,,,,,0,03,,,M,,M,,');
  expect([tracker.hasFix, tracker.satellites]).toEqual([false, 3]);
  expect(take(`GPRMC,120011,V,${PLACE},,,261226,,,N`)).toBeNull();
});

test.each([
  ['that stands between houses', 0.1, 45, null],
  ['that drives, though it says that it stands', 0, 100, 38.9],
  ['that says nothing of its speed', null, 45, 17.5],
])('a receiver %s', (_, speedMps, metres, knots) => {
  // A new tracker expects no RMC yet, so a lone GGA gives a fix at once.
  const fix = new NmeaFixTracker().accept(parseNmeaSentence(nmea(GGA))!)!;
  const after = (seconds: number, latitude: number) =>
    timedPoint(gpsLocationObject({ ...fix, latitude, speedMps }, seconds * 1000));
  // 111,195 m is one degree of latitude. In 5 seconds 45 m is 9 m/s or 17.5 knots, and 100 m is
  // 38.9 knots. Each position carries a `jumpMetres` of 24, from 1.2 times 20.
  const speed = speedKnotsBetween(after(0, 48), after(5, 48 + metres / 111_195));
  expect(speed && Number(speed.toFixed(1))).toBe(knots);
});
