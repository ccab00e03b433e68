/*
 * Checks that a logger's receipt counts from the Thursday it came on until the next Thursday
 * begins in UTC, when the new net starts without one.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../../test/stored-message';
import { latestLogReceipt } from './thursday-net';

test.each([
  ['2026-12-24T23:59Z', '2015Z'],
  ['2026-12-25T00:00Z', '2015Z'],
  ['2026-12-30T23:59Z', '2015Z'],
  ['2026-12-31T00:00Z', undefined],
  ['2027-01-01T00:00Z', undefined],
])('at %s, who was logged on 24 December reads %s', (now, time) => {
  const logged = storedMessage({ text: 'Logged: 1224 2015Z', createdAt: Date.parse('2026-12-24T20:15Z') });
  expect(latestLogReceipt([logged], Date.parse(now))?.time).toBe(time);
});
