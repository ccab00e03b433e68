/*
 * Checks the parsers for what stands in or before a free-text comment: data extension, altitude,
 * DAO and weather fields. Most tables pair a text with the values read from it and the text that
 * must remain, so a field that is taken twice, too long or not at all shows up in the remainder.
 */
import { expect, test } from 'vitest';
import { applyDao, parseCommentFields, parseDataExtension } from './comment';
import { compressedWind, parseWeather } from './weather';

// PHG5132 is worked out digit by digit: 5 * 5 = 25, 10 * 2 ** 1 = 20, 3 as it is, and 2 * 45 = 90.
// DFS takes its first digit unsquared. A course of 0 or beyond 360 is dropped while the speed
// stays, and a range is cut off without being kept.
test.each([
  ['088/036 hi', { courseSpeed: { course: 88, speed: 36 }, rest: ' hi' }],
  ['000/000', { courseSpeed: { speed: 0 }, rest: '' }],
  ['784/028', { courseSpeed: { speed: 28 }, rest: '' }],
  ['PHG5132x', { phg: { power: 25, height: 20, gain: 3, directivity: 90 }, rest: 'x' }],
  ['PHG2360', { phg: { power: 4, height: 80, gain: 6, directivity: null }, rest: '' }],
  ['DFS2360', { phg: { power: 2, height: 80, gain: 6, directivity: null }, rest: '' }],
  ['RNG0050x', { rest: 'x' }],
  ['PHG51 2', { rest: 'PHG51 2' }],
])('the field in front of the comment: %s', (text, extension) => expect(parseDataExtension(text)).toEqual(extension));

// Feet become metres: 1234 * 0.3048 = 376.1232. Six digits behind a minus sign count only at the
// end of the text, so "-012345 up" is read as -01234 and leaves the "5". Only the first altitude
// is taken out.
test.each([
  ['Home /A=001234 QTH', 376.1232, 'Home  QTH'],
  ['/A=-01234', -376.1232, ''],
  ['/A=-001234 ', -376.1232, ''],
  ['/A=-012345 up', -376.1232, '5 up'],
  ['/A=35', 10.668, ''],
  ['/A=12.5', undefined, '/A=12.5'],
  ['/A=x /A=000100/A=000200', 30.48, '/A=x /A=000200'],
])('the altitude in "%s"', (text, altitude, comment) => {
  const fields = parseCommentFields(text);
  expect(fields.comment).toBe(comment);
  if (altitude === undefined) expect(fields.altitude).toBeUndefined();
  else expect(fields.altitude).toBeCloseTo(altitude, 6);
});

// Behind "W" the digits are thousandths of a minute. Behind "w" each character counts from "!", so
// "{" is 123 - 33 = 90, in steps of 1/9100. A DAO that gives no offset is still removed from the
// comment.
test.each([
  ['a !W12! b', 0.001, 0.002, 'a  b'],
  ['!w!{!', 0, 90 / 9100, ''],
  ['!512!', undefined, undefined, ''],
  ['!WA1!', undefined, undefined, ''],
  ['!!!', undefined, undefined, '!!!'],
])('"%s" refines the position by thousandths of a minute', (text, latitude, longitude, comment) => {
  const { latOffset, lonOffset, comment: left } = parseCommentFields(text);
  // The `&&` passes undefined through, so a missing offset isn't turned into NaN.
  const minutes = (degrees: number | undefined) => degrees && degrees * 60;
  expect([minutes(latOffset), minutes(lonOffset), left]).toEqual([
    latitude && expect.closeTo(latitude, 9),
    longitude && expect.closeTo(longitude, 9),
    comment,
  ]);
});

// In the first row -33 - 0.5 gives -33.5 and 151 + 0.25 gives 151.25. The second starts at both
// limits, where the offsets must change nothing.
test.each([
  [-33, 151, -33.5, 151.25],
  [90, -180, 90, -180],
])('offsets lead %d, %d away from the equator and the prime meridian, and not out of the world', (...degrees) => {
  const [latitude, longitude, newLatitude, newLongitude] = degrees;
  const position = { latitude, longitude, ambiguity: 0, symbol: { table: '/', code: '>' } };
  const refined = applyDao(position, { latOffset: 0.5, lonOffset: 0.25 });
  expect(refined).toMatchObject({ latitude: newLatitude, longitude: newLongitude });
});

// Dots stand for a value that wasn't measured and leave no property. A humidity of 00 means 100.
// Humidity takes two digits, so "h045" leaves the "5" behind, and an incomplete field such as
// "t04" stays in the rest.
test.each([
  [
    '090/010g015t072r001p002P003h55b10132',
    {
      windDirection: 90,
      windSpeed: 10,
      windGust: 15,
      temperature: 72,
      rainLastHour: 1,
      rainLast24Hours: 2,
      rainSinceMidnight: 3,
      humidity: 55,
      pressure: 10132,
    },
    '',
  ],
  ['c...s...g...t045', { temperature: 45 }, ''],
  ['c180s005s2.5', { windDirection: 180, windSpeed: 5, snowfall: 2.5 }, ''],
  ['h00t-05#123', { humidity: 100, temperature: -5 }, ''],
  ['h070b09982', { humidity: 70, pressure: 9982 }, ''],
  ['h...b10042', { pressure: 10042 }, ''],
  ['b10205h100 EasyESP', { humidity: 100, pressure: 10205 }, 'EasyESP'],
  ['h045 km', { humidity: 4 }, '5 km'],
  ['t200t050t060', { temperature: 50 }, ''],
  ['l123L456', { luminosity: 1123 }, ''],
  ['g010xyz', { windGust: 10 }, 'xyz'],
  ['g010t04', { windGust: 10 }, 't04'],
])('the weather in "%s"', (text, weather, rest) => expect(parseWeather(text)).toEqual({ weather, rest }));

// The speed goes in as knots and comes out as miles per hour: 10 * 1.15078. Without a course there
// is no wind, whatever the speed.
test('a compressed course and speed are the wind of a weather station', () => {
  expect(compressedWind({ course: 90, speed: 10 })).toEqual({
    windDirection: 90,
    windSpeed: expect.closeTo(11.5078, 4),
  });
  expect(compressedWind({ speed: 300 })).toEqual({});
  expect(compressedWind(undefined)).toEqual({});
});
