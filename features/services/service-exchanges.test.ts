/*
 * Tests how a conversation is read back: which replies belong to which command, which sent command
 * is the newest of its kind, and what can be said about a message's way over the air. Messages are
 * built with small numbers as times, so that order and limits can be followed by eye.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../../test/stored-message';
import { lastSent, lastSentText, rfReach } from './sent-commands';
import { deriveServiceExchanges, exchangeAsText } from './service-exchanges';

/**
 * The id comes from the time, so "m3" below is the message created at 3.
 */
const message = (direction: 'in' | 'out', createdAt: number, text: string) =>
  storedMessage({ id: `m${createdAt}`, direction, createdAt, text });

test('replies belong to the command before them, and broadcasts to none', () => {
  const messages = [
    message('in', 1, 'Welcome'),
    message('out', 2, 'APRSM'),
    message('out', 3, 'WX'),
    message('in', 4, 'BLAST N0CALL on N1CALL: fox hunt at 8'),
    message('in', 5, ' Sunny'),
    message('in', 6, 'Sunny '),
    message('in', 7, 'Wind 5'),
  ];
  // Handed over newest first, to show that the result doesn't depend on the order of the input.
  const exchanges = deriveServiceExchanges(messages.toReversed());
  // The broadcast at 4 gets an exchange of its own without closing the one of WX, which still
  // collects the replies at 5 and 7. The one at 6 equals that at 5 once trimmed, and is dropped.
  expect(exchanges.map(({ id, unprompted, answer }) => [id, unprompted, answer])).toEqual([
    ['m1', true, 'Welcome'],
    ['m2', false, null],
    ['m3', false, 'Sunny\nWind 5'],
    ['m4', true, 'BLAST N0CALL on N1CALL: fox hunt at 8'],
  ]);
  expect(exchanges.slice(0, 3).map(exchangeAsText)).toEqual(['Welcome', 'APRSM — no reply', 'WX\nSunny\nWind 5']);
});

test('a sent command is found by its word, or by all of its text', () => {
  const sent = [message('out', 10, 'CQ!'), message('out', 20, 'cq 2'), message('in', 30, 'CQ')];
  // "CQ!" and "cq 2" both have the word CQ, and the later one wins; the message at 30 is incoming
  // and doesn't count.
  expect(lastSent(sent, 'CQ')?.id).toBe('m20');
  expect(lastSentText(sent, ' cq! ')?.id).toBe('m10');
  expect(lastSentText(sent, 'CQ')).toBeNull();
});

test('nobody has repeated a message that stays alone on the air for half a minute', () => {
  const onAir = storedMessage({ direction: 'out', state: 'transmitted', transmittedAt: 100, transmittedVia: 'both' });
  // 30,099 - 100 is 29,999, one millisecond short of the grace period; the next line reaches it
  // exactly.
  expect(rfReach(onAir, 30_099)).toBeNull();
  expect(rfReach(onAir, 30_100)).toEqual({ kind: 'silent', sentAt: 100 });
  expect(rfReach({ ...onAir, transmittedVia: 'is' }, 30_100)).toBeNull();
  expect(rfReach({ ...onAir, state: 'acked' }, 30_100)).toBeNull();
  // A repetition is reported even for an acknowledged message, because it is looked at before the
  // state.
  const repeated = { ...onAir, state: 'acked', digipeatedAt: 200, digipeatedVia: 'rf' } as const;
  expect(rfReach(repeated, 30_100)).toEqual({ kind: 'repeated', at: 200, via: 'rf' });
});
