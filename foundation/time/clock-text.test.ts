/*
 * Pins down how a minute of the day is written and how typed times are read, as tables in which
 * each row runs as its own test.
 */
import { expect, test } from 'vitest';
import { formatHour12, formatMinute, parseClockText } from './clock-text';

// 89.6 is rounded to 90 before the hour is split off; -1 and 1440 wrap round into the day.
test.each([
  [0, '00:00', '12:00 AM'],
  [89.6, '01:30', '1:30 AM'],
  [750, '12:30', '12:30 PM'],
  [1439, '23:59', '11:59 PM'],
  [-1, '23:59', '11:59 PM'],
  [1440, '00:00', '12:00 AM'],
])('minute %d shows as %s and %s', (minute, day, halves) => {
  expect([formatMinute(minute), formatMinute(minute, true)]).toEqual([day, halves]);
});

test('whole hours', () => expect([0, 7, 12, 23].map(formatHour12)).toEqual(['12 AM', '7 AM', '12 PM', '11 PM']));

// A capital H passes only beside am or pm, as only that pattern ignores case.
test.each<[string, number | null]>([
  ['7', 420],
  [' 07 ', 420],
  ['930', 570],
  ['0930', 570],
  ['7h30', 450],
  ['7:30 p.m.', 1170],
  ['7H30PM', 1170],
  ['12am', 0],
  ['12pm', 720],
  ['', null],
  ['24', null],
  ['7:60', null],
  ['7:5', null],
  ['0am', null],
  ['13pm', null],
  ['7 30', null],
  ['12345', null],
  ['7H30', null],
])('reads "%s" as %s', (typed, minute) => expect(parseClockText(typed)).toBe(minute));
