/*
 * Checks which writings of a place readPlace understands and what it answers to the rest. The
 * first table compares points after rounding, so different notations of one spot can share an
 * expected value; the second compares whole readings, with the axis at fault. Two further tests
 * cover overlong text and a letter whose meaning depends on the language.
 */
import { expect, test } from 'vitest';
import { readPlace } from './typed-place';

/**
 * Three decimals, because the notations differ beyond them: 50° 06' 39.2" is 50 + 6 / 60 + 39.2 /
 * 3600 = 50.11089, not 50.1109.
 */
const FRANKFURT = [50.111, 8.682];

// Blanks also part degrees from minutes, so a split counts only when both halves hold equally many
// numbers: "50 6.654 8 40.926" fails as 1 against 3, then reads as 2 against 2.
test.each([
  ['as maps copy it', '50.1109, 8.6821', FRANKFURT],
  ['in brackets', '(50.1109,8.6821)', FRANKFURT],
  ['with decimal commas', '50,1109 8,6821', FRANKFURT],
  ['with commas everywhere', '50,1109, 8,6821', FRANKFURT],
  ['with letters', '50.1109N 8.6821 e', FRANKFURT],
  ['with letters in front and nothing between', 'N50.1109E8.6821', FRANKFURT],
  ['with letters behind and nothing between', '50.1109N8.6821E', FRANKFURT],
  ['east first', '8.6821° E, 50.1109° N', FRANKFURT],
  ['degrees and minutes', '50° 6.654′ N, 8° 40.926′ E', FRANKFURT],
  ['degrees and minutes as receivers show them', "N 50°06.654' E 008°40.926'", FRANKFURT],
  ['degrees and minutes without signs', '50 6.654 8 40.926', FRANKFURT],
  ['whole minutes without signs', '50 6 8 40', [50.1, 8.667]],
  ['degrees, minutes and seconds', `50°06'39.2"N 8°40'55.6"E`, FRANKFURT],
  ['seconds with two apostrophes', "50° 6' 39.2'' N 8° 40' 55.6'' E", FRANKFURT],
  ['south and west', '33.8688S 70.6693W', [-33.869, -70.669]],
  ['a typographic minus', '−33.8688 −70.6693', [-33.869, -70.669]],
  ['less than a degree south', "-0° 30' 36° 15'", [-0.5, 36.25]],
  ['in the wide figures of an input method', '５０．１１０９、８．６８２１', FRANKFURT],
  ['a locator', ' jo40IC ', [50.104, 8.708]],
])('reads a place %s', (_, typed, [latitude, longitude]) => {
  const reading = readPlace(typed);
  expect(reading.kind).toBe('place');
  if (reading.kind !== 'place') return;
  expect([reading.place.latitude, reading.place.longitude].map((degrees) => Number(degrees.toFixed(3)))).toEqual([
    latitude,
    longitude,
  ]);
});

// Two latitudes, as in "50.1N 8.6N", leave the axis null, while 95 exceeds the 90 degrees of a
// latitude and names it. "50,1109" is one decimal number, not a pair.
test.each([
  ['  ', { kind: 'empty' }],
  ['Bad Homburg', { kind: 'name', name: 'Bad Homburg' }],
  ['JO', { kind: 'name', name: 'JO' }],
  ['Ｔｏｋｙｏ', { kind: 'name', name: 'Tokyo' }],
  ['JO4', { kind: 'unreadable', axis: null }],
  ['50.1109', { kind: 'unreadable', axis: null }],
  ['50,1109', { kind: 'unreadable', axis: null }],
  ['50.1N 8.6N', { kind: 'unreadable', axis: null }],
  ['-50.1S 8.6E', { kind: 'unreadable', axis: null }],
  ["50° 66' 8° 40'", { kind: 'unreadable', axis: null }],
  ['1.2.3, 4', { kind: 'unreadable', axis: null }],
  ['95, 8', { kind: 'unreadable', axis: 'latitude' }],
  ['50.1 181', { kind: 'unreadable', axis: 'longitude' }],
])('"%s" is no place', (typed, reading) => expect(readPlace(typed)).toEqual(reading));

// Its digits keep it from being a name, and at about 6,000 characters it is over the limit of 100,
// so no split is tried.
test('a whole page pasted by mistake is no place', () => {
  expect(readPlace('73 de Q0OWN '.repeat(500))).toEqual({ kind: 'unreadable', axis: null });
});

// An O behind a number or sign becomes E or W before the angles are read.
test('the letter of Ost is that of Oeste', () => {
  const read = (language: 'de' | 'es') => readPlace('50° 30′ N, 8° 30′ O', language);
  expect(read('de')).toMatchObject({ place: { latitude: 50.5, longitude: 8.5 } });
  expect(read('es')).toMatchObject({ place: { latitude: 50.5, longitude: -8.5 } });
});
