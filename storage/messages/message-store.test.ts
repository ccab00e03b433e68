/*
 * Runs the message store against a store opened anew for each test, filling it with heard messages
 * and reading them back through listing, search and thread summaries. Times are fixed offsets from
 * one constant, so order and page limits come out the same on every run.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { hearMessage, openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import type { Stretch } from './message-store';

const NOW = Date.UTC(2031, 3, 9, 12);

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

const hear = (from: string, text: string, at = NOW) => hearMessage(store, from, text, at);

// Of six messages a minute apart, five lie at or after `since`, and all five come back despite the
// limit of 2.
test('a busy time is listed whole, however few messages are asked for', async () => {
  for (let minute = 0; minute < 6; minute++) await hear('Q0ABC', `at ${minute}`, NOW + minute * 60_000);
  const since = NOW + 60_000;
  expect(await store.messages.listMessages('direct:Q0ABC', { limit: 2 })).toHaveLength(2);
  expect(await store.messages.listMessages('direct:Q0ABC', { limit: 2, since })).toHaveLength(5);
});

test('a thread tells of its newest message, whatever order they come in', async () => {
  await hear('Q0ABC', 'second{2', NOW + 2000);
  await store.threads.setThreadArchived('direct:Q0ABC', true, NOW + 2500);
  expect(await store.threads.archivedCount()).toBe(1);
  // The older message arrives last: it takes the thread out of the archive and counts as unread,
  // but the preview and activity time stay those of the newer one.
  await hear('Q0ABC', 'first{1', NOW + 1000);
  const thread = { lastMessageText: 'second', lastActivityAt: NOW + 2000, unreadCount: 2, archivedAt: null };
  expect(await store.threads.listThreads()).toMatchObject([{ ...thread, lastMessageDirection: 'in' }]);

  const [first, second] = await store.messages.listMessages('direct:Q0ABC');
  // An unknown id among those to mark is passed over without an error.
  await store.messages.markMessagesRead([first!.id, 'unknown'], NOW);
  expect(await store.threads.totalUnread()).toBe(1);
  await store.messages.deleteMessage(second!.id);
  expect(await store.threads.getThread('direct:Q0ABC')).toMatchObject({ lastMessageText: 'first', unreadCount: 0 });
  await store.messages.deleteMessage(first!.id);
  // An emptied thread stays, keeping the activity time of the last message it had.
  expect(await store.threads.getThread('direct:Q0ABC')).toMatchObject({
    lastMessageText: null,
    lastActivityAt: NOW + 1000,
    lastMessageDirection: null,
  });
});

test('reads a thread page by page and finds words in any of them', async () => {
  for (const [second, text] of ['one', 'two', 'three 100%', 'four', 'five'].entries()) {
    await hear('Q0ABC', text, NOW + 1000 * second);
  }
  const newest = await store.messages.listMessages('direct:Q0ABC', { limit: 2 });
  expect(newest.map((message) => message.text)).toEqual(['four', 'five']);
  // `before` is exclusive, so the oldest message of one page isn't repeated on the next.
  const older = await store.messages.listMessages('direct:Q0ABC', { before: newest[0]!.createdAt, limit: 2 });
  expect(older.map((message) => message.text)).toEqual(['two', 'three 100%']);

  const [second, third] = older.map((message) => message.createdAt) as [number, number];
  // Shows a stretch as its texts, with an ellipsis at an end where more messages follow; `filter`
  // drops the `false` of an end that has none.
  const read = async (stretch: Stretch) => {
    const part = await store.messages.listStretch('direct:Q0ABC', stretch);
    return [part.hasOlder && '…', ...part.messages.map(({ text }) => text), part.hasNewer && '…'].filter(Boolean);
  };
  expect(await read({ from: third, to: third, older: 1, newer: 1 })).toEqual(['…', 'two', 'three 100%', 'four', '…']);
  // A null `to` leaves the stretch open up to the newest message, and asking for more older ones
  // than exist just reaches the start.
  expect(await read({ from: second, to: null, older: 9 })).toEqual(['one', 'two', 'three 100%', 'four', 'five']);

  await store.threads.setThreadArchived('direct:Q0ABC', true, NOW);
  expect(await store.messages.searchMessagesGrouped(' 0% ')).toMatchObject([
    { archived: true, message: { text: 'three 100%' } },
  ]);
  // The percent sign is matched literally: as a wildcard it would find "one", "two" and "four".
  expect(await store.messages.searchMessages('%o')).toEqual([]);
  // No text contains this, so the match comes from the sender's callsign, whatever the case.
  expect(await store.messages.searchMessages('q0a', { limit: 3 })).toHaveLength(3);
  expect(await store.messages.searchMessages('  ')).toEqual([]);
});
