/*
 * Checks what is derived from a room's messages: membership and pending commands, ownership, the
 * member count, who was heard, and how entries become rows. The helpers build stored messages at
 * times relative to a fixed NOW, so each limit can be tested to the minute or the millisecond.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../../storage';
import { storedMessage } from '../../../test/stored-message';
import { heardOperators, roomFacts } from './room-facts';
import type { RoomEntry } from './room-history';
import { roomRows } from './room-rows';

const MINUTE = 60_000;
const NOW = 1e12;
/**
 * Commands count as acknowledged unless a test says otherwise, since a queued one is what makes a
 * command pending.
 */
const sent = (text: string, minutesAgo: number, state: Message['state'] = 'acked') =>
  storedMessage({ direction: 'out', text, state, createdAt: NOW - minutesAgo * MINUTE });
const factsFor = (callsign: string, service: readonly Message[]) =>
  roomFacts('HIKERS', service, [], { callsign, now: NOW });
const facts = (...service: readonly Message[]) => factsFor('Q0OWN', service);

test('the last command tells what is under way', () => {
  // Expiring soon begins with one hour left. A join 660 minutes old has reached that and one of
  // 659 hasn't, which fits a stay of twelve hours.
  expect(facts(sent('J HIKERS', 660))).toMatchObject({ isIn: true, expiresSoon: true, pending: null });
  expect(facts(sent('J HIKERS', 659))).toMatchObject({ expiresSoon: false });
  // The newest command for this group decides. "U OTHER" is later still, but it is for another
  // group and is passed over.
  expect(facts(sent('J HIKERS', 5), sent('K HIKERS', 1, 'queued'), sent('U OTHER', 0))).toMatchObject({
    pending: 'keep',
  });
  // A leave that still waits in the queue doesn't end the stay.
  expect(facts(sent('J HIKERS', 5), sent('U HIKERS', 1, 'queued'))).toMatchObject({ isIn: true, pending: 'leave' });
});

test('a station that has changed its SSID is in no net that it joined before, and owns none', () => {
  const made = [
    sent('J HIKERS', 5),
    storedMessage({ text: 'N:HIKERS Send D HIKERS your description', createdAt: NOW }),
  ];
  expect(facts(...made)).toMatchObject({ isIn: true, owned: { isNew: true } });
  // The same messages read under another SSID: neither the join nor the new group counts for it.
  expect(factsFor('Q0OWN-7', made)).toMatchObject({ isIn: false, owned: null });
});

test('the question for the number of members is over with its answer, or after two minutes', () => {
  const answer = storedMessage({ text: 'Member Of HIKERS(4)', createdAt: NOW });
  expect(facts(sent('L', 1)).isCounting).toBe(true);
  expect(facts(sent('L', 1), answer)).toMatchObject({ isCounting: false, headCount: { count: 4 } });
  // The limit is exclusive: a question exactly two minutes old is already over.
  expect(facts(sent('L', 2)).isCounting).toBe(false);
  expect(facts(sent('L', 1, 'failed')).isCounting).toBe(false);
});

test('who was heard since the station came', () => {
  const post = (peer: string, at: number) => storedMessage({ peer, createdAt: at });
  const posts = [post('N2CALL', 1), post('N3CALL', 5), post('N2CALL', 6), sent('me', 0), post('N3CALL', 7)];
  // A post at the very time given counts, so N3CALL has two. N2CALL's post at 1 is too early, and
  // the station's own message is left out.
  expect(heardOperators(posts, 5)).toEqual([
    { callsign: 'N3CALL', last: 7, posts: 2 },
    { callsign: 'N2CALL', last: 6, posts: 1 },
  ]);
});

test('a speaker is named once in a run, and again after a pause or a line', () => {
  const entry = (peer: string, at: number): RoomEntry => {
    const message = storedMessage({ id: `${at}`, peer, createdAt: NOW + at });
    return { kind: 'local', key: message.id, at: message.createdAt, message };
  };
  const earlier: RoomEntry = {
    kind: 'earlier',
    key: 'earlier',
    at: NOW - 1,
    post: { at: NOW - 1, from: 'N2CALL', text: 'hi' },
    mine: false,
  };
  const entries = [
    earlier,
    entry('N2CALL', 0),
    entry('N2CALL', 299_999),
    entry('N2CALL', 599_999),
    entry('N2CALL', 600_000),
  ];
  const { rows, endsEarlier } = roomRows(entries, {
    checkedInAt: NOW,
    unread: { messageId: '600000', count: 1 },
    now: NOW,
  });
  // N2CALL speaks throughout. The second row is named because the line ending the earlier posts
  // comes before it, the fourth because 300,000 ms have passed since the third. The fifth follows
  // 1 ms later, but the unread line stands between.
  expect(rows.map(({ isNamed }) => isNamed)).toEqual([true, true, false, true, true]);
  expect(rows.map((row) => row.endsEarlier)).toEqual([false, true, false, false, false]);
  expect(rows[4]?.unread).toBe(1);
  expect(endsEarlier).toBe(false);
  // Without a check-in, the same entries set the flag on the result as a whole.
  expect(roomRows(entries, { checkedInAt: null, unread: null, now: NOW }).endsEarlier).toBe(true);
});
