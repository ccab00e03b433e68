/*
 * Checks the plain functions behind Morse code with fixed values: limits of settings, macros, the
 * table of signs and the log. They need no modem and no store, as times and lines are passed in.
 */
import { expect, test } from 'vitest';
import { FIGURES, hasSendable, LETTERS, PUNCTUATION, signsOf, unsendable } from '../../modem/morse-code';
import { asCwLog, logAsText, prunedLog, withHeard, withSendFinished, withSent } from './cw-log';
import {
  asCwMacros,
  asListenPitch,
  asPitch,
  asSpacingWpm,
  asVoxHoldDb,
  asWpm,
  DEFAULT_CW_MACROS,
  fillMacro,
  stepVoxHold,
} from './cw-settings';

test('stored settings are held within their limits', () => {
  // 20.5 is rounded to 21 before the limits apply, and what isn't a number gives the default.
  expect([4, 61, 20.5, 'x'].map((value) => asWpm(value))).toEqual([5, 60, 21, 20]);
  // Zero and less mean no spacing, but 3 is a speed and is raised to the lowest one, 5.
  expect([0, -3, 3].map(asSpacingWpm)).toEqual([0, 0, 5]);
  expect([705, 100, 5000, null].map(asPitch)).toEqual([710, 400, 1200, 700]);
  // 2450 is held at 2400, so that the 100 Hz above it still end at 2500. A number in a string
  // doesn't count.
  expect([0, 2450, '700'].map(asListenPitch)).toEqual([0, 2400, 0]);
  // -21 is not one of the levels and falls back to -20; a step past either end gives null.
  expect([asVoxHoldDb(-21), stepVoxHold(-8, 1), stepVoxHold(-30, -1), stepVoxHold(-20, -1)]).toEqual([
    -20,
    null,
    null,
    -26,
  ]);
});

test('macros keep their first twelve, and fill with what is known', () => {
  const entry = (id: string) => ({ id, label: 'L'.repeat(30), text: 'T' });
  // The second "a" and the incomplete "b" use up no place, so "a" and m0 to m10 make the twelve.
  const kept = asCwMacros([
    entry('a'),
    entry('a'),
    { id: 'b' },
    ...Array.from({ length: 13 }, (_, n) => entry(`m${n}`)),
  ]);
  expect([kept.length, kept[0]?.label.length, asCwMacros([]), asCwMacros(null)]).toEqual([
    12,
    24,
    [],
    DEFAULT_CW_MACROS,
  ]);
  // The unknown call leaves a blank at the start, which is trimmed, and {mycall} is found in small
  // letters too.
  expect(fillMacro('{CALL} DE {mycall} {MYCALL} K', { mycall: ' n0call ', call: '' })).toBe('DE N0CALL N0CALL K');
});

test('no two signs share a pattern', () => {
  const signs = [...LETTERS, ...FIGURES, ...PUNCTUATION];
  expect([signs.length, new Set(signs.map(([, pattern]) => pattern)).size]).toEqual([54, 54]);
});

// Signs in angle brackets run together without a gap, even <XX>. With a blank inside, the brackets
// count as characters that can't be sent, and each such character is listed once.
test.each([
  ['  ab  C ', ['.-', '-...', ' ', '-.-.'], []],
  ['<SK>', ['...-.-'], []],
  ['<S K>', ['...', ' ', '-.-'], ['<', '>']],
  ['CQ <XX> #é#', ['-.-.', '--.-', ' ', '-..--..-'], ['#', 'É']],
  ['E<', ['.'], ['<']],
])('"%s" is sent as %j, without %j', (text, patterns, left) => {
  expect(signsOf(text).map((sign) => sign.pattern ?? ' ')).toEqual(patterns);
  expect(unsendable(text)).toEqual(left);
  expect(hasSendable(text)).toBe(true);
});

test('an over and a text find their way through the log and its file', () => {
  const report = { text: ' CQ ', final: false, over: 1, startedAt: 100, pitchHz: 650.4, wpm: 18 };
  let log = withHeard([], 5, report);
  log = withSent(log, 'DE N0CALL', 20, 700, 200);
  // The same start and over number as the first report, so the line is replaced and stays ahead of
  // the sent one.
  log = withHeard(log, 5, { ...report, text: 'CQ CQ', final: true });
  log = withSendFinished(log, 'sent-200', { result: 'stopped', position: 2 });
  const text = '100  heard (18 WPM, 650 Hz): CQ CQ\n200  sent (20 WPM, 700 Hz): DE';
  expect(logAsText(log, String, { heard: 'heard', sent: 'sent' })).toBe(text);
  // The entry with nothing but an id is dropped, and the rest comes through JSON unchanged.
  expect(asCwLog(JSON.parse(JSON.stringify([...log, { id: 7 }])))).toEqual(log);
  expect(withHeard(log, 5, { ...report, text: ' ' }).map((line) => line.id)).toEqual(['sent-200']);
  // One millisecond more than 30 days after the first line, which goes, while the one from 200
  // stays.
  expect(prunedLog(log, 100 + 30 * 86_400_000 + 1).map((line) => line.id)).toEqual(['sent-200']);
});
