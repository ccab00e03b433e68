/*
 * Checks what can be read out of a conversation with the group server: memberships, head counts,
 * descriptions and owners. The tests build short talks from sent and heard messages, dated in
 * whole hours, and compare what is derived from them.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../../storage';
import { storedMessage } from '../../../test/stored-message';
import { deriveMyGroups, groupCreatedAt, latestGroupDescription, latestHeadCount, ownsGroup } from './my-groups';

const HOUR = 3_600_000;
/**
 * The state matters for sent messages: one still queued must not count as a join, while 'acked'
 * confirms a "K".
 */
const sent = (text: string, hour: number, state: Message['state'] = 'transmitted') =>
  storedMessage({ direction: 'out', text, state, createdAt: hour * HOUR });
const heard = (text: string, hour: number) => storedMessage({ text, createdAt: hour * HOUR });

test('the groups of the station follow from what was said', () => {
  const messages = [
    sent('J FORGOTTEN', 0),
    heard('Member Of HOTG(57) +', 1),
    heard('O:MINE(3)', 1),
    sent('J HIKERS', 2),
    sent('J WAITING', 2, 'queued'),
    heard('N:NEW Send D NEW your description', 3),
    sent('CQ HOTG hello', 4),
    heard('N:HOTG 58 Messages Sent', 4),
    sent('K GONE', 5),
    heard('N:GONE No such group', 5),
    sent('K STAYS', 6, 'acked'),
  ];
  // The lengths must match too, so FORGOTTEN (not in the full list), WAITING (still queued) and
  // GONE (no such group) have to be absent. At hour 13.5, MINE was last heard of 12.5 hours ago
  // and has lapsed; HIKERS, at 11.5 hours, has not.
  expect(deriveMyGroups(messages, 13.5 * HOUR)).toMatchObject([
    { name: 'HIKERS', members: null, owned: false, confirmed: false, lapsed: false },
    { name: 'HOTG', members: 58, owned: false, confirmed: true, lapsed: false },
    { name: 'MINE', members: 3, owned: true, confirmed: true, lapsed: true },
    { name: 'NEW', members: null, owned: true, confirmed: true, lapsed: false },
    { name: 'STAYS', confirmed: true },
  ]);
  expect(groupCreatedAt('new', messages)).toBe(3 * HOUR);
  // The plus sign promises a second part that never comes. HOTG must still count, and the next
  // notice must not be taken for the missing rest.
  const restLost = [heard('Member Of HOTG(57) +', 1), heard('N:HIKERS 5 Messages Sent', 2)];
  expect(deriveMyGroups(restLost, 3 * HOUR)).toMatchObject([{ name: 'HIKERS' }, { name: 'HOTG' }]);
});

test('the newest count of a group', () => {
  const messages = [
    heard('N:HOTG Now Monitoring with 14 Members', 3),
    heard('Member Of HOTG(12) ABC(1)', 2),
    heard('Member Of ABC(1)', 4),
    heard('9 Members In ABC', 5),
    heard('Member Of ABC(9) +', 6),
    heard('SCOUTS(7)', 7),
  ];
  expect(latestHeadCount('hotg', messages)).toEqual({ count: 14, at: 3 * HOUR, source: 'join' });
  // The slice drops the last list, so the answer of hour 5 is the newest word on ABC and beats the
  // 1 from hour 4.
  expect(latestHeadCount('ABC', messages.slice(0, 4))).toEqual({ count: 9, at: 5 * HOUR, source: 'query' });
  // SCOUTS stands in the second part of a list, heard at hour 7, but the count is dated by the
  // first part, at hour 6.
  expect(latestHeadCount('SCOUTS', messages)).toEqual({ count: 7, at: 6 * HOUR, source: 'roll' });
  expect(latestHeadCount('HIKERS', messages)).toBeNull();
});

test('who owns a group, and what it is for', () => {
  const listed = [sent('D', 1), heard('HIKERS(4) <Trail talk> Own:N1CALL-9', 2)];
  expect(ownsGroup('hikers', listed, 'n1call-9', 0)).toBe(true);
  // The suffix is part of the callsign: N1CALL does not own what N1CALL-9 owns.
  expect(ownsGroup('hikers', listed, 'N1CALL', 0)).toBe(false);
  expect(latestGroupDescription('HIKERS', listed)).toMatchObject({ text: 'Trail talk', ours: false });

  const described = [...listed, sent('D HIKERS Up the hill', 3)];
  expect(latestGroupDescription('HIKERS', described)).toMatchObject({ text: 'Up the hill', ours: true });
  // Here the reply in two parts is dated by its last part, hour 4, which makes it newer than the
  // command sent at hour 3, so ours turns false.
  const confirmed = [...described, heard('Group(HIKERS) Description(Up the +', 3), heard('hill)', 4)];
  expect(latestGroupDescription('HIKERS', confirmed)).toEqual({ text: 'Up the hill', at: 4 * HOUR, ours: false });
  // Only the two parts of the description reply are left. That reply proves ownership by itself,
  // without an owner's callsign.
  expect(ownsGroup('HIKERS', confirmed.slice(3), 'N1CALL', 0)).toBe(true);
});
