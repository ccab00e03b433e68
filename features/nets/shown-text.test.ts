/*
 * Checks that shownText removes unseen and direction-turning characters, joins blanks, and limits
 * breaks to two when lines are kept.
 */
import { expect, test } from 'vitest';
import { shownText } from './shown-text';

test.each([
  ['a \r\n b', 'a b', 'a\nb'],
  ['a\n\n\n\r\n\u2028b', 'a b', 'a\n\nb'],
  ['\u202Etxt.exe\u202C \u2066x\u2069', 'txt.exe x', 'txt.exe x'],
  ['a\tb\u00A0\u3000c\u0007', 'a b c', 'a b c'],
  ['👩\u200D💻 می\u200Cخواهم\u200D', '👩💻 می\u200Cخواهم', '👩💻 می\u200Cخواهم'],
  ['\u200B\uFEFF\u{E0041}\uD800', '', ''],
])('%j shows as %j', (text, inOneLine, inLines) => {
  expect(shownText(text, 100)).toBe(inOneLine);
  expect(shownText(text, 100, { lines: true })).toBe(inLines);
});

test('a text is cut between characters', () => {
  expect(shownText('📡📡📡', 2)).toBe('📡📡');
  // The first three characters are "ab" and a blank, which is trimmed after the cut.
  expect(shownText('ab cd', 3)).toBe('ab');
  expect(shownText('می\u200Cخواهم', 3)).toBe('می');
});
