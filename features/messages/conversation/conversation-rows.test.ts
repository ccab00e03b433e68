/*
 * Checks how messages become rows and where the unread ones begin. Each row is flattened to a
 * short text that lists the day, the unread count, the sender, the label and the joined message
 * texts, so an expected conversation reads as a list of strings.
 */
import { expect, test } from 'vitest';
import { itemMessages } from '../../../messaging/part-joining';
import type { Message } from '../../../storage';
import { storedMessage } from '../../../test/stored-message';
import { type Conversation, conversationOf } from './conversation';
import { conversationRows, firstUnreadIndex } from './conversation-rows';

const MINUTE = 60_000;
/**
 * Noon in local time on 2 May, as months count from zero. Offsets of a few minutes therefore stay
 * within the same local day in whichever time zone the tests run.
 */
const NOON = new Date(2026, 4, 2, 12).getTime();

/** Each row as a text: what stands above it, and its messages. */
function outline(
  id: string,
  messages: readonly Message[],
  unread: string | null = null,
  joinsAddresses = false,
): readonly string[] {
  // The count is fixed, so "2 new" in the expected rows shows that it is passed through, not that
  // messages were counted.
  const mark = unread === null ? null : { messageId: unread, count: 2 };
  // The cast drops the null that conversationOf gives for an unreadable id, so the ids used here
  // must be valid ones.
  const conversation = conversationOf(id, null) as Conversation;
  return conversationRows(conversation, messages, { joinParts: true, unread: mark, joinsAddresses }).map((row) =>
    [
      row.day && 'day',
      row.unread && `${row.unread} new`,
      row.sender && `by ${row.sender}`,
      row.label && `label${row.label.peer ? ' peer' : ''}${row.label.own ? ' own' : ''}`,
      itemMessages(row.item)
        .map(({ text }) => text)
        .join('+'),
    ]
      .filter(Boolean)
      .join(', '),
  );
}

/**
 * The text doubles as the id unless the last argument overrides it, so texts within a test should
 * differ.
 */
const at = (minutes: number, text: string, more: Partial<Message> = {}) =>
  storedMessage({ id: text, text, createdAt: NOON + minutes * MINUTE, peer: 'Q1ABC', ...more });

test('days, the first new message and joined parts', () => {
  const messages = [
    at(-24 * 60, 'yesterday'),
    at(0, 'hi (1/2)'),
    at(1, 'there (2/2)'),
    at(2, 'new', { id: 'first unread' }),
    at(3, 'newer'),
  ];
  expect(outline('direct:Q1ABC', messages, 'first unread')).toEqual([
    'day, yesterday',
    'day, hi (1/2)+there (2/2)',
    '2 new, new',
    'newer',
  ]);
  // The unread line needs a message above it, so marking the very first one gives only the day.
  expect(outline('direct:Q1ABC', messages, 'yesterday')[0]).toBe('day, yesterday');
  // Parts aren't joined on a bulletin board, so five messages stay five rows.
  expect(outline('bulletin:general', messages)).toHaveLength(5);
});

test('in a group the sender is named when another one writes, and after a pause', () => {
  // The pause limit is 300,000 ms. From a to b it is 299,400 ms, so b continues the run; from b to
  // c it is exactly 300,000 ms, so c is named again. The outgoing e has no sender and breaks the
  // run of Q2XYZ, so f is named although d is only a minute older.
  const messages = [
    at(0, 'a'),
    at(4.99, 'b'),
    at(9.99, 'c'),
    at(10, 'd', { peer: 'Q2XYZ' }),
    at(10, 'e', { direction: 'out' }),
    at(11, 'f', { peer: 'Q2XYZ' }),
  ];
  expect(outline('group:CQ', messages)).toEqual([
    'day, by Q1ABC, a',
    'b',
    'by Q1ABC, c',
    'by Q2XYZ, d',
    'e',
    'by Q2XYZ, f',
  ]);
});

test('a conversation that joins callsigns names them where they change', () => {
  const messages = [
    at(0, 'a', { peer: 'Q1ABC-7' }),
    at(1, 'b', { peer: 'Q1ABC-7' }),
    at(2, 'c', { peer: 'Q1ABC-9', own: 'Q0OWN-5' }),
  ];
  expect(outline('direct:Q1ABC', messages)).toEqual(['day, label peer own, a', 'b', 'label peer own, c']);
  // A service counts as one address unless joinsAddresses is set, so the change of peer goes
  // unnamed here and is named in the next expectation.
  expect(outline('service:Q1ABC', messages)).toEqual(['day, label own, a', 'b', 'label own, c']);
  expect(outline('service:Q1ABC', messages, null, true)).toEqual(['day, label peer own, a', 'b', 'label peer own, c']);
});

test.each([
  [0, null],
  [1, 3],
  [2, 1],
  [3, null],
  [4, null],
])('%i unread messages begin at %s', (unread, index) => {
  // The received messages have the indexes 0, 1 and 3. Counting back, one unread gives 3 and two
  // give 1. Three would give 0, where everything is unread, and four run past the start; both end
  // as null.
  const directions = ['in', 'in', 'out', 'in'] as const;
  const messages = directions.map((direction) => ({ direction }));
  expect(firstUnreadIndex(messages, unread)).toBe(index);
});
