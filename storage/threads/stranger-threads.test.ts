/*
 * Floods a fresh store per test with unread threads or messages, then runs retention and looks at
 * what is left. Bulk rows go in by SQL, with counters written by hand, because the limits are in
 * the thousands. One test covers the limit on unread conversations, the other the limit on unread
 * messages inside one.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseCallsign } from '../../core';
import { hearMessage, openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import { MOST_UNREAD_MESSAGES, MOST_UNREAD_THREADS } from './stranger-threads';

const HOUR = 3_600_000;
const NOW = Date.UTC(2031, 3, 9, 12);

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

const hear = (from: string, text: string, at = NOW) => hearMessage(store, from, text, at);

test('what strangers wrote waits for its reader, and only a flood takes the place of the oldest', async () => {
  const old = NOW - 1000 * 24 * HOUR;
  for (const call of ['Q0GONE', 'Q0READ', 'Q0PAL', 'Q0PIN-7']) await hear(call, 'hello', old);
  await hearMessage(store, 'Q0CLUB', 'Picnic on Sunday', old, 'BLN1PICNC');
  await store.threads.markThreadRead('direct:Q0READ', old);
  const record = { id: 'out:1', to: parseCallsign('Q0PAL')!, from: parseCallsign('Q0OWN')!, text: 'hi', wireId: '1' };
  await store.outbound.recordOutbound({ ...record, createdAt: NOW });
  await store.pins.pin('Q0PIN-7', old);
  // The limit of 9999 lies above the 5,005 threads that can exist here, so a missing peer was
  // deleted and not cut off.
  const left = async () => (await store.threads.listThreads({ limit: 9999 })).map(({ peer }) => peer);

  // Far below the limit nothing goes, though these threads are 1,000 days old and the packet log
  // keeps one day.
  await store.applyRetention({ now: NOW, packetLogDays: 1, trackDays: null });
  expect(await left()).toHaveLength(5);

  // These get activity times after NOW, so the untouched threads from long ago come first in the
  // deletion order, and Q5000 comes last.
  await store.db.execute(
    `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
     INSERT INTO threads (id, kind, peer, last_activity_at, unread_count)
     SELECT 'direct:Q' || i, 'direct', 'Q' || i, ? + i, 1 FROM n`,
    [MOST_UNREAD_THREADS, NOW],
  );
  await store.applyRetention({ now: NOW, packetLogDays: null, trackDays: null });
  expect(await left()).not.toContain('Q0GONE');
  expect(await left()).not.toContain('PICNC');
  expect(await store.messages.listMessages('direct:Q0GONE')).toEqual([]);
  expect(await left()).toEqual(expect.arrayContaining(['Q0PAL', 'Q0PIN-7', 'Q0READ', `Q${MOST_UNREAD_THREADS}`]));
});

// Numbers 1 to 5,700 are all unread, since the copied rows leave out read_at. Going down to 5,000
// removes Gale 1 to 700, so 701 is the oldest unread one left.
test('a conversation that nobody looks at keeps the newest unread messages, and all that were read', async () => {
  const hearBulletin = (text: string, at: number) => hearMessage(store, 'Q0WX', text, at, 'BLN1');
  await hearBulletin('Read', NOW);
  await store.threads.markThreadRead('bulletin:general', NOW);
  await store.db.execute(
    `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
     INSERT INTO messages (id, thread_id, direction, kind, peer_call, peer_ssid, own_call, own_ssid, text, state, created_at)
     SELECT 'in:' || i, thread_id, direction, kind, peer_call, peer_ssid, own_call, own_ssid, 'Gale ' || i, state, ? + i
     FROM messages, n`,
    [MOST_UNREAD_MESSAGES + 700, NOW],
  );
  // Pruning picks its conversations by this stored count, and counts the messages themselves only
  // afterwards.
  await store.db.execute('UPDATE threads SET unread_count = ?', [MOST_UNREAD_MESSAGES + 700]);

  await store.applyRetention({ now: NOW, packetLogDays: null, trackDays: null });
  expect(await store.threads.listThreads()).toMatchObject([{ unreadCount: MOST_UNREAD_MESSAGES }]);
  expect(await store.messages.searchMessages('Read')).toHaveLength(1);
  expect(await store.messages.searchMessages('Gale 700')).toHaveLength(0);
  expect(await store.messages.searchMessages('Gale 701')).toHaveLength(1);
});
