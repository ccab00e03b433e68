import { expect, test } from 'vitest';
import { fillIn, fillInsMissing, fillInsUsed, insertFillIn } from './fill-ins';
import { firstName } from './first-name';
import { asOtaListSort, sortHosts, timeLeftShare } from './host-order';
import { addOtaSaved, asOtaSavedMessages, type OtaSavedMessage } from './saved-messages';

test.each([
  ['Good {timeofday} {name}, 73 from {town}', 'Good morning, 73 from Springfield', ['name']],
  ['{name}, thanks', 'thanks', ['name']],
  ['{Town} {foo} {my grid}', 'Springfield {foo} {my grid}', []],
])('"%s" goes out as "%s"', (text, sent, missing) => {
  const values = { timeofday: 'morning', town: ' Springfield ', name: ' ' };
  expect(fillIn(text, values)).toBe(sent);
  expect(fillInsMissing(text, values)).toEqual(missing);
});

test('a fill-in goes in where the cursor is', () => {
  expect(insertFillIn('73 from', { start: 7, end: 7 }, 'town')).toEqual({ text: '73 from {town}', cursor: 14 });
  expect(insertFillIn('hi, all', { start: 2, end: 2 }, 'town')).toEqual({ text: 'hi {town}, all', cursor: 9 });
  expect(fillInsUsed('{NAME} {name} {grid}')).toEqual(['name', 'grid']);
});

test('saved messages: each text once a kind, at most twenty-four, ids of their own', () => {
  let list: readonly OtaSavedMessage[] = [];
  for (let n = 0; n < 30; n++) list = addOtaSaved(list, 'chase', ` text ${n} `, '', 1000);
  expect([list.length, list[0]?.id, list[1]?.id, list[0]?.text]).toEqual([24, 'mrs', 'mrs-1', 'text 0']);
  const one = list.slice(0, 1);
  expect(addOtaSaved(one, 'chase', 'text 0')).toBe(one);
  expect(addOtaSaved(one, 'qsl', 'text 0')).toHaveLength(2);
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
  const rows = [5, null, 3, null].map((minutesLeft, index) => ({ index, minutesLeft, km: null, since: index * 100 }));
  const order = (sort: Parameters<typeof sortHosts>[2]) => sortHosts(rows, (row) => row, sort).map((row) => row.index);
  expect([order('ending'), order('newest'), order('nearest')]).toEqual([
    [2, 0, 1, 3],
    [3, 2, 1, 0],
    [0, 1, 2, 3],
  ]);
  expect([90, 30, -5].map(timeLeftShare)).toEqual([1, 0.5, 0]);
  expect(asOtaListSort('NEAREST')).toBe('nearest');
});
