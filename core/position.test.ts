/*
 * Pins down both position formats, plain degrees and minutes and compressed base 91, along with
 * the reports written from them. Reading cases check values, refusals and the text left over;
 * writing cases compare whole payloads, so a single shifted character fails them.
 */
import { expect, test } from 'vitest';
import {
  decodeBase91,
  encodeBase91,
  encodeLatitude,
  encodeLongitude,
  encodeObjectReport,
  encodePositionReport,
  parsePosition,
} from './position';

/**
 * Rounded to hundredths of a minute this gives 4903.50N and 07201.75W, the place in the payloads
 * expected below.
 */
const HOME = { latitude: 49.05833, longitude: -72.02917, symbol: { table: '/', code: '-' } };

test('reads a plain position', () => {
  const parsed = parsePosition('4903.50N/07201.75W-rest');
  expect(parsed?.position.latitude).toBeCloseTo(49.058333, 6);
  expect(parsed?.position.longitude).toBeCloseTo(-72.029167, 6);
  expect(parsed).toMatchObject({ position: { ambiguity: 0, symbol: { table: '/', code: '-' } }, rest: 'rest' });
});

// A blank counts as a zero and adds one to the ambiguity, so "4903.5 N" is 3.50 minutes with
// ambiguity 1.
test.each([
  ['4903.5 N/07201.75W-', 1, 49 + 3.5 / 60],
  ['4903.  N/07201.75W-', 2, 49 + 3 / 60],
  ['490 .  S/07201.  W-', 3, -49],
  ['49  .  N/072  .  W-', 4, 49],
])('blank digits make a position less exact: %s', (text, ambiguity, latitude) => {
  const position = parsePosition(text)?.position;
  expect(position?.ambiguity).toBe(ambiguity);
  expect(position?.latitude).toBeCloseTo(latitude, 9);
});

// Texts that don't begin with a digit are tried as compressed positions. The tracker's name gets
// past the table check with its "T" and falls only because a blank stands where the symbol
// belongs.
test.each([
  ['a blank in front of a digit', '490 .50N/07201.75W-'],
  ['more than 90 degrees', '9100.00N/07201.75W-'],
  ['just over the pole', '9000.01N/07201.75W-'],
  ['60 minutes', '4960.00N/07201.75W-'],
  ['no hemisphere', '4903.50X/07201.75W-'],
  ['no symbol', '4903.50N/07201.75W'],
  ['letters for digits', '4903.50N/W7201.75W-'],
  ['a broken digit', '0$624.16N/07201.75W-'],
  ['a broken digit in its minutes', '4903.50N/07201.7$W-'],
  ['no degrees', '4903.50N/   01.75W-'],
  ['the readings of a weather station in its place', '!006B00C003B3003C2764022B02AE'],
  ['a compressed latitude beyond the pole', '/{{{{<*e7>7P['],
  ['a blank in a compressed position', '/5L! <*e7>7P['],
  ['the name of its tracker in its place', 'TinyTrak4 Alpha'],
  ['nothing at all', ''],
])('refuses a position with %s', (_, text) => expect(parsePosition(text)).toBeNull());

test('reads degrees that are not filled up with zeros, and commas', () => {
  expect(parsePosition('4930,00N/ 1130.00E-')?.position).toMatchObject({ latitude: 49.5, longitude: 11.5 });
});

test('reads a compressed position with what its last bytes hold', () => {
  // "7" is digit 22, times 4 a course of 88; "P" is digit 47, and 1.08 to the 47th less 1 is
  // 36.232 knots.
  const moving = parsePosition('/5L!!<*e7>7P[rest');
  expect(moving?.position).toMatchObject({ latitude: 49.5, ambiguity: 0, symbol: { table: '/', code: '>' } });
  expect(moving?.position.longitude).toBeCloseTo(-72.75, 5);
  expect(moving?.courseSpeed?.course).toBe(88);
  expect(moving?.courseSpeed?.speed).toBeCloseTo(36.232, 3);
  expect(moving?.rest).toBe('rest');

  // The type "1" is 16, which marks a GGA fix, so "S]" is an altitude: 50 * 91 + 60 = 4610, and
  // 1.002 to that power is in feet.
  expect(parsePosition('/5L!!<*e7>S]1')?.courseSpeed?.altitude).toBeCloseTo(3049.38, 1);
  // A radio range or a character outside base 91 costs the course and speed, but not the position.
  for (const nothing of ['{?!', ' sT', '7\x1f[', '\xf07[']) {
    expect(parsePosition(`/5L!!<*e7>${nothing}`)).toMatchObject({ rest: '' });
    expect(parsePosition(`/5L!!<*e7>${nothing}`)?.courseSpeed).toBeUndefined();
  }
  expect(parsePosition('c5L!!<*e7>7P[')?.position.symbol.table).toBe('2');
});

test('base 91 takes what fits', () => {
  expect(encodeBase91(20427156, 4)).toBe('<*e7');
  expect(decodeBase91('<*e7')).toBe(20427156);
  expect([
    encodeBase91(91, 1),
    encodeBase91(-1, 2),
    encodeBase91(0.5, 2),
    decodeBase91(''),
    decodeBase91('a|'),
  ]).toEqual(Array(5).fill(null));
});

test('writes coordinates', () => {
  expect(encodeLatitude(49.05833, 2)).toBe('4903.  N');
  expect(encodeLatitude(-33.5)).toBe('3330.00S');
  expect(encodeLatitude(90)).toBe('9000.00N');
  // Rounding comes before the split into degrees and minutes, so 60.00 minutes can't be written.
  expect(encodeLatitude(49.99999)).toBe('5000.00N');
  expect(encodeLongitude(-72.02917)).toBe('07201.75W');
  expect(encodeLongitude(8.5, 9)).toBe('008  .  E');
});

// Course 0 is written as 360 and speed stops at 999. Four digits of PHG displace both, while three
// are ignored. An altitude goes in front of the comment, but behind a leading frequency and its
// tone; "T088x" is no tone, so there the frequency ends at "MHz".
test.each([
  [{}, '=4903.50N/07201.75W-'],
  [{ messagingCapable: false, comment: 'Grüße' }, '!4903.50N/07201.75W-Gr\xc3\xbc\xc3\x9fe'],
  [{ comment: '144/430 MHz' }, '=4903.50N/07201.75W- 144/430 MHz'],
  [{ courseSpeed: { course: 0, speed: 1200 } }, '=4903.50N/07201.75W-360/999'],
  [{ courseSpeed: { course: 88, speed: 36 }, phg: '5132' }, '=4903.50N/07201.75W-PHG5132'],
  [{ courseSpeed: { course: 88, speed: 36.4 }, phg: '513' }, '=4903.50N/07201.75W-088/036'],
  [{ courseSpeed: { speed: 36, altitude: 1234 }, comment: 'hi' }, '=4903.50N/07201.75W-/A=004049hi'],
  [{ courseSpeed: { altitude: -50 } }, '=4903.50N/07201.75W-/A=-00164'],
  [{ courseSpeed: { altitude: 400_000 }, comment: 'hi' }, '=4903.50N/07201.75W-hi'],
  [
    { courseSpeed: { altitude: 1234 }, comment: '146.520MHz T088 hello' },
    '=4903.50N/07201.75W-146.520MHz T088 /A=004049hello',
  ],
  [{ courseSpeed: { altitude: 1234 }, comment: '146.520MHz T088x' }, '=4903.50N/07201.75W-146.520MHz /A=004049T088x'],
])('writes the report %j', (options, payload) => expect(encodePositionReport({ ...HOME, ...options })).toBe(payload));

test('writes an object with a name of nine bytes', () => {
  const at = Date.UTC(2026, 5, 7, 8, 9);
  // The name is cut by bytes, not letters: "ß" takes two, so "Straßenf" fills all nine. The stamp
  // is day, hour and minute in UTC.
  expect(encodeObjectReport({ ...HOME, name: 'Straßenfest', at })).toBe(';Stra\xc3\x9fenf*070809z4903.50N/07201.75W-');
  expect(encodeObjectReport({ ...HOME, name: 'Zelt', at, live: false })).toBe(';Zelt     _070809z4903.50N/07201.75W-');
});
