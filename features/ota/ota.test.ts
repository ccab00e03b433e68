/*
 * Checks the plain functions behind the op screens with fixed values: texts with fill-ins, saved
 * messages, first names, the order of hosts, places and the parts of the day. Nothing is rendered,
 * and times are passed in, so the results don't hang on the clock.
 */
import { expect, test } from 'vitest';
import { asOtaListSort, sortHosts, timeLeftShare } from './chasing/host-order';
import { dayPart, greetingPart, placeOf, reachBetween } from './people/places';
import { fillIn, fillInsMissing, fillInsUsed, insertFillIn } from './texts/fill-ins';
import { firstName } from './texts/first-name';
import { addOtaSaved, asOtaSavedMessages, type OtaSavedMessage } from './texts/saved-messages';

// A missing value takes the space or comma beside it along. Names match in either case, and
// unknown ones stay as written.
test.each([
  ['Good {timeofday} {name}, 73 from {town}', 'Good morning, 73 from Springfield', ['name']],
  ['{name}, thanks', 'thanks', ['name']],
  ['{Town} {foo} {my grid}', 'Springfield {foo} {my grid}', []],
])('"%s" goes out as "%s"', (text, sent, missing) => {
  // The blank name counts as missing, while the town is only trimmed.
  const values = { timeofday: 'morning', town: ' Springfield ', name: ' ' };
  expect(fillIn(text, values)).toBe(sent);
  expect(fillInsMissing(text, values)).toEqual(missing);
});

test('a fill-in goes in where the cursor is', () => {
  // A space is put before the fill-in but not before a comma: 7 + 1 + 6 characters put the cursor
  // at 14, and 2 + 1 + 6 at 9.
  expect(insertFillIn('73 from', { start: 7, end: 7 }, 'town')).toEqual({ text: '73 from {town}', cursor: 14 });
  expect(insertFillIn('hi, all', { start: 2, end: 2 }, 'town')).toEqual({ text: 'hi {town}, all', cursor: 9 });
  expect(fillInsUsed('{NAME} {name} {grid}')).toEqual(['name', 'grid']);
});

test('saved messages: each text once a kind, at most twenty-four, ids of their own', () => {
  let list: readonly OtaSavedMessage[] = [];
  for (let n = 0; n < 30; n++) list = addOtaSaved(list, 'chase', ` text ${n} `, '', 1000);
  // 1000 in base 36 is "rs" (27 × 36 + 28), with an "m" before it; the next id of the same moment
  // gets "-1".
  expect([list.length, list[0]?.id, list[1]?.id, list[0]?.text]).toEqual([24, 'mrs', 'mrs-1', 'text 0']);
  const one = list.slice(0, 1);
  // `toBe` asks for the very same list when nothing was added.
  expect(addOtaSaved(one, 'chase', 'text 0')).toBe(one);
  expect(addOtaSaved(one, 'qsl', 'text 0')).toHaveLength(2);
  // After the good entry come a repeated id, an unknown kind and a blank text.
  const stored = [
    ...one,
    { ...one[0], text: 'again' },
    { id: 'x', kind: 'spot', text: 'a' },
    { id: 'y', kind: 'qsl', text: ' ' },
  ];
  expect(asOtaSavedMessages(stored)).toEqual(one);
});

test.each([
  ['SMITH, JOHN A', 'John'],
  ['mary-ann lee', 'Mary-ann'],
  ['Springfield Amateur Radio Club', null],
  ['X', null],
])('the first name of "%s" is %s', (name, first) => expect(firstName(name)).toBe(first));

test('hosts in the chosen order, those that lack the fact last', () => {
  // `since` runs 0, 100, 200, 300, so the newest is the last row. Without any `km`, "nearest"
  // leaves the order as it was.
  const rows = [5, null, 3, null].map((minutesLeft, index) => ({ index, minutesLeft, km: null, since: index * 100 }));
  const order = (sort: Parameters<typeof sortHosts>[2]) => sortHosts(rows, (row) => row, sort).map((row) => row.index);
  expect([order('ending'), order('newest'), order('nearest')]).toEqual([
    [2, 0, 1, 3],
    [3, 2, 1, 0],
    [0, 1, 2, 3],
  ]);
  // Sixty minutes make a full share, since 30 gives 0.5; the ends are held at 1 and 0.
  expect([90, 30, -5].map(timeLeftShare)).toEqual([1, 0.5, 0]);
  expect(asOtaListSort('NEAREST')).toBe('nearest');
});

test('a station is where it was heard, or else in its grid square', () => {
  const heard = placeOf({ latitude: 42.5, longitude: -70 }, 'JN58');
  // Half a position doesn't count, so the middle of FN42 is taken.
  const square = placeOf({ latitude: 1, longitude: null }, 'fn42');
  expect([square, placeOf(null, 'FN'), placeOf(undefined, null)]).toEqual([
    { point: { latitude: 42.5, longitude: -71 }, exact: false },
    null,
    null,
  ]);
  const reach = reachBetween(heard, square);
  // One degree of longitude at 42.5° north is about 111.19 × 0.737 = 82 km, here due west.
  expect([Math.round(reach!.km), Math.round(reach!.bearing), reach!.exact]).toEqual([82, 270, false]);
  expect(reachBetween(heard, null)).toBeNull();
});

test.each([
  [0, 90, 'morning', 'morning'],
  [0, 180, 'afternoon', 'afternoon'],
  [0, -90, 'evening', 'evening'],
  [22, 0, 'night', 'evening'],
  [4.9, 0, 'night', 'evening'],
  [5, 0, 'morning', 'morning'],
])('at %d o’clock universal time it is %d degrees east %s', (hour, longitude, part, greeting) => {
  // Fifteen degrees make an hour: midnight universal time is six in the morning at 90° east.
  const time = (24 * 365 + hour) * 3_600_000;
  expect([dayPart(longitude, time), greetingPart(longitude, time)]).toEqual([part, greeting]);
});
