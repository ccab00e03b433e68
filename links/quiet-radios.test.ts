/*
 * Takes two radios through failures, connections and silence, and checks that each event is
 * reported when it happens and not again while nothing changes.
 */
import { expect, test } from 'vitest';
import { clearRadioStats, noteRadioFrame, noteRadioState, sweepQuietRadios } from './quiet-radios';

test('radios that fail, drop and hear nothing are counted once each time', () => {
  clearRadioStats();
  const minutes = (count: number) => count * 60_000;
  expect(noteRadioState('a', 'error', 0)).toEqual(['failed']);
  expect(noteRadioState('a', 'error', 1)).toEqual([]);
  expect(noteRadioState('a', 'connected', 2)).toEqual(['connected']);
  expect(noteRadioState('a', 'connected', 3)).toEqual([]);
  // Connected at 2 and lost ten minutes later without a frame, so the silence is reported along
  // with the drop.
  expect(noteRadioState('a', 'error', 2 + minutes(10))).toEqual(['quiet', 'dropped']);
  noteRadioState('a', 'connected', 0);
  noteRadioState('b', 'connected', 0);
  noteRadioFrame('b');
  expect([sweepQuietRadios(minutes(10)), sweepQuietRadios(minutes(11))]).toEqual([['a'], []]);
  expect(noteRadioState('a', 'error', minutes(12))).toEqual(['dropped']);
});
