/*
 * Files messages under one set of rules, changes the rules or the stored rows, then runs a repair
 * and compares the conversations with their message counts. Where a repair is run again without a
 * change, it must find nothing to do.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { hearMessage, openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import { registerServiceCallsigns } from './thread-ids';

const NOW = Date.UTC(2031, 3, 9, 12);

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(async () => {
  // Registered names outlive the store, since they belong to the module.
  registerServiceCallsigns([]);
  await store.close();
});

const hear = (from: string, text: string, to?: string) => hearMessage(store, from, text, NOW, to);

/**
 * Maps each thread id to its number of messages; an empty conversation shows up with 0.
 */
async function conversations(): Promise<Record<string, number>> {
  const threads = await store.threads.listThreads();
  const counted = threads.map(async ({ id }) => [id, (await store.messages.listMessages(id)).length] as const);
  return Object.fromEntries(await Promise.all(counted));
}

test('conversations with a service move to it once it is known as one', async () => {
  await hear('Q0BOT-1', 'forecast');
  await hear('Q0BOT-2', 'forecast');
  await hear('Q0ABC', 'hello');
  await store.threads.setThreadMuted('direct:Q0BOT-1', true);
  // Case doesn't matter, and a bare name covers every SSID, so both Q0BOT-1 and Q0BOT-2 become
  // services, each with its own thread.
  registerServiceCallsigns(['q0bot']);
  expect(await store.repairs.refileServiceThreads()).toBe(2);
  expect(await conversations()).toEqual({ 'service:Q0BOT-1': 1, 'service:Q0BOT-2': 1, 'direct:Q0ABC': 1 });
  expect(await store.threads.getThread('service:Q0BOT-1')).toMatchObject({
    muted: true,
    unreadCount: 1,
    lastActivityAt: NOW,
  });
  expect(await store.repairs.refileServiceThreads()).toBe(0);
});

test('posts to nets move out of the threads of their writers', async () => {
  for (const text of ['one', 'two', 'three', 'four']) await hear('Q0ABC', text);
  await hear('Q0XYZ', 'stays');
  // Changing the text in place leaves the messages in their writer's direct thread, where the
  // repair has to find them. The prefix is gone again after the move: the last text reads "two".
  await store.db.execute("UPDATE messages SET text = 'N:HAM ' || text WHERE text IN ('one', 'two')");
  // The relay form is read in capitals only, so this one stays a direct message.
  await store.db.execute("UPDATE messages SET text = 'n:ham ' || text WHERE text = 'stays'");
  await store.db.execute("UPDATE messages SET text = 'N:HAM x', id = 'hist:1', direction = 'out' WHERE text = 'three'");
  await store.db.execute("DELETE FROM messages WHERE text = 'four'");
  await store.filing.openNetThread('OLD', NOW);
  await store.threads.setThreadDisplayName('net:OLD', '#OLD');
  expect(await store.repairs.refileNetThreads()).toEqual({ moved: 2, renamed: 1, dropped: 1 });
  expect(await conversations()).toEqual({ 'net:HAM': 2, 'net:OLD': 0, 'direct:Q0XYZ': 1 });
  expect(await store.threads.getThread('net:HAM')).toMatchObject({ displayName: null, lastMessageText: 'two' });
  expect(await store.repairs.refileNetThreads()).toEqual({ moved: 0, renamed: 0, dropped: 0 });
});

test('direct messages follow the settings for SSIDs and identities', async () => {
  const club = { call: 'Q0CLUB', ssid: null };
  store.setExtraIdentities([{ ...club, mergeThreads: true }]);
  await hear('Q0ABC-7', 'a');
  await hear('Q0ABC-9', 'b');
  await hear('Q0ABC-9', 'c', 'Q0CLUB');
  await hear('Q0XYZ', 'd', 'Q0CLUB');
  // This message is addressed to Q0CLUB too, yet with this origin it stays in direct:Q0XYZ through
  // all the repairs below.
  await store.db.execute("UPDATE messages SET origin = 'sync' WHERE text = 'd'");
  await store.threads.setThreadMuted('direct:Q0ABC-9', true);

  store.setExtraIdentities([{ ...club, mergeThreads: false }]);
  // Only "c" moves: it came to Q0CLUB, which now holds its conversations apart. The new thread
  // takes over the mute of the one it came from.
  expect(await store.repairs.refileDirectThreads()).toBe(1);
  const apart = { 'direct:Q0ABC-7': 1, 'direct:Q0ABC-9': 1, 'direct:Q0ABC-9@Q0CLUB': 1, 'direct:Q0XYZ': 1 };
  expect(await conversations()).toEqual(apart);
  expect((await store.threads.getThread('direct:Q0ABC-9@Q0CLUB'))?.muted).toBe(true);

  await store.threads.setThreadDisplayName('direct:Q0ABC-9', 'Ann');
  store.filing.setGroupPeerSsids(true);
  // Without SSIDs, "a" and "b" share direct:Q0ABC, while "c" stays apart under Q0CLUB. Q0XYZ has
  // no SSID, so its id is the same either way.
  expect(await store.repairs.refileDirectThreads()).toBe(3);
  expect(await conversations()).toEqual({ 'direct:Q0ABC': 2, 'direct:Q0ABC@Q0CLUB': 1, 'direct:Q0XYZ': 1 });
  expect((await store.threads.getThread('direct:Q0ABC'))?.displayName).toBe('Ann');
  store.filing.setGroupPeerSsids(false);
  store.setExtraIdentities([]);
  // Messages keep their sender's SSID, so the shared thread can be split again. Removing the
  // identity doesn't merge "c" back: filing joins threads only for an identity set to merge, and
  // an unknown one stays apart.
  expect(await store.repairs.refileDirectThreads()).toBe(3);
  expect(await conversations()).toEqual(apart);
  expect(await store.repairs.refileDirectThreads()).toBe(0);
});
