/*
 * Feeds received messages through the whole store and checks the thread and text they are filed
 * under, and whether a further copy counts as new. Times are offsets from one fixed moment, so the
 * tables can probe both sides of each repeat window without waiting. The later tests delete
 * messages or threads first, or vary the words, the addressee or the filing settings between two
 * copies.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseCallsign } from '../../core';
import { hearMessage, openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';

/**
 * The tables divide this: HOUR / 15 is four minutes, HOUR / 120 is thirty seconds.
 */
const HOUR = 3_600_000;
const NOW = Date.UTC(2031, 3, 9, 12);

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
  store.setExtraIdentities([
    { call: 'Q0CLUB', ssid: null, mergeThreads: false },
    { call: 'Q0SHOP', ssid: null, mergeThreads: true },
  ]);
  store.setMessageGroups(['Relief'], [{ name: 'Relief', receiveVia: [] }]);
});
afterEach(() => store.close());

const hear = (from: string, text: string, at = NOW, to?: string) => hearMessage(store, from, text, at, to);

// A prefix is cut off only where it chose the thread. A group is settled before the net prefix is
// looked at, so "N:HAM posts here" stays whole under RELIEF, and an SMS line with a number but no
// words stays with the service.
test.each([
  ['Q0ABC-7', 'Q0OWN', 'hello', 'direct:Q0ABC-7', 'hello'],
  ['Q0ABC-7', 'Q0CLUB-1', 'hello', 'direct:Q0ABC-7@Q0CLUB-1', 'hello'],
  ['Q0ABC-7', 'Q0SHOP', 'hello', 'direct:Q0ABC-7', 'hello'],
  ['Q0ABC', 'RELIEF', 'N:HAM posts here', 'group:RELIEF', 'N:HAM posts here'],
  ['SMS', 'Q0OWN', '@+155512 on my way', 'sms:+155512', 'on my way'],
  ['SMS', 'Q0OWN', '@+155512', 'service:SMS', '@+155512'],
  ['SMS-1', 'Q0OWN', '@+155512 on my way', 'service:SMS-1', '@+155512 on my way'],
  ['Q0ABC', 'Q0OWN', 'N:HAM good evening', 'net:HAM', 'good evening'],
  ['ANSRVR', 'Q0OWN', 'N:HAM good evening', 'service:ANSRVR', 'N:HAM good evening'],
  ['WLNK', 'Q0OWN', 'mail for you', 'service:WLNK-1', 'mail for you'],
  ['Q0WX', 'BLN3STORM', 'stay inside', 'bulletin:STORM', 'stay inside'],
  ['Q0WX', 'BLNA', 'fair on Sunday', 'bulletin:general', 'fair on Sunday'],
])('files what %s writes to %s: "%s"', async (from, to, text, thread, stored) => {
  const filed = await hear(from, text, NOW, to);
  expect(filed).toMatchObject({ isNew: true, message: { threadId: thread, text: stored, peer: from, tocall: 'APRS' } });
  expect(await store.threads.getThread(thread)).toMatchObject({
    unreadCount: 1,
    lastMessageText: stored,
    muted: false,
  });
});

// The rows bracket three windows: between 23 and 25 hours with a number, 4 and 6 minutes without,
// 3 and 5 days for bulletins. Distance counts in both directions, so a copy dated 25 hours earlier
// is new too.
test.each([
  ['Q0ABC', 'hello{12', 23 * HOUR, false],
  ['Q0ABC', 'hello{12', 25 * HOUR, true],
  ['Q0ABC', 'hello', HOUR / 15, false],
  ['Q0ABC', 'hello', HOUR / 10, true],
  // The clock was ahead.
  ['Q0ABC', 'hello{12', -25 * HOUR, true],
  ['Q0ABC', 'hello', -HOUR, true],
  ['BLN1', 'storm', 3 * 24 * HOUR, false],
  ['BLN1', 'N:HAM meets on Monday', 3 * 24 * HOUR, false],
  ['BLN1', 'storm', 5 * 24 * HOUR, true],
])('%s "%s" repeated after %i ms is new: %s', async (to, text, later, isNew) => {
  const addressee = to === 'BLN1' ? to : 'Q0OWN';
  const first = await hear('Q0ABC', text, NOW, addressee);
  const again = await hear('Q0ABC', text, NOW + later, addressee);
  expect(again?.isNew).toBe(isNew);
  expect(again?.message.id === first?.message.id).toBe(!isNew);
});

// Deleted messages have shorter windows: 15 minutes with a number, so 10 minutes is a copy and an
// hour is not, and one minute without.
test.each([
  ['Q0OWN', 'hello{12', HOUR / 6, false],
  ['Q0OWN', 'hello{12', HOUR, true],
  ['Q0OWN', 'hello', HOUR / 120, false],
  ['Q0OWN', 'hello', HOUR / 30, true],
  ['RELIEF', 'hello', HOUR / 120, false],
  ['BLN1', 'storm', 3 * 24 * HOUR, false],
])('%s "%s" was deleted, and is new when it comes again after %i ms: %s', async (to, text, later, isNew) => {
  const { id, threadId } = (await hear('Q0ABC', text, NOW, to))!.message;
  const isAgainNew = async () => (await hear('Q0ABC', text, NOW + later, to))?.isNew;
  await store.messages.deleteMessage(id);
  expect(await isAgainNew()).toBe(isNew);
  // The thread holds no received message any more, and deleting it must not wipe what was
  // remembered of the deleted one.
  await store.threads.deleteThread(threadId);
  if (isNew) return;
  expect(await isAgainNew()).toBe(false);
  // Deleted copies are turned away before a thread is opened, so the repeat does not bring the
  // conversation back.
  expect(await store.threads.getThread(threadId)).toBeUndefined();
});

test('what was said to a group and deleted is new when the station is told the same', async () => {
  const { id } = (await hear('Q0ABC', 'hello', NOW, 'RELIEF'))!.message;
  // The remembered key includes the group's name, or else the own callsign, so the same words to
  // the station have another key.
  await store.messages.deleteMessage(id);
  expect((await hear('Q0ABC', 'hello', NOW + 1000))?.isNew).toBe(true);
});

test('a bulletin that has gone on for a week stays away when its conversation is deleted', async () => {
  // Day 5 lies outside the repeat window and is filed as a second row. The later time is the one
  // remembered, so day 6 is one day away from it, not six.
  for (const day of [0, 5]) await hear('Q0ABC', 'storm', NOW + day * 24 * HOUR, 'BLN1');
  await store.threads.deleteThread('bulletin:general');
  expect((await hear('Q0ABC', 'storm', NOW + 6 * 24 * HOUR, 'BLN1'))?.isNew).toBe(false);
});

// In UTF-8 "ü" is the bytes C3 BC; without their top bits they are 43 3C, which reads "C<". Such a
// garbled copy is the same message whichever comes first.
test.each([
  ['on my way', 'stuck in the mud', 1000, true],
  ['Müde', 'MC<de', 1000, false],
  ['MC<de', 'Müde', 1000, false],
  ['Müde', 'Später', HOUR, true],
])('"%s" and "%s" with the same number, %i ms apart, are two messages: %s', async (first, second, later, isNew) => {
  await hear('Q0ABC', `${first}{1`);
  expect((await hear('Q0ABC', `${second}{1`, NOW + later))?.isNew).toBe(isNew);
});

test('a repeat is known wherever the first copy was filed', async () => {
  await hear('Q0ABC-7', 'hello{12');
  // From here on the sender's messages go to another thread, so the repeat has to be found by its
  // sender.
  store.filing.setGroupPeerSsids(true);
  expect((await hear('Q0ABC-7', 'hello{12', NOW + 1000))?.isNew).toBe(false);
  expect((await hear('Q0ABC-7', 'hello{12', NOW + 2000, 'RELIEF'))?.isNew).toBe(true);
});

test('knows who takes long messages', async () => {
  // 34 times "ä" is 68 bytes, though only 34 characters. The 67 bytes below are exactly at the
  // limit and prove nothing, and the answer holds for one SSID only.
  await hear('Q0ABC-7', 'ä'.repeat(34));
  await hear('Q0XYZ', 'a'.repeat(67));
  expect(await store.inbound.sendsLongMessages(parseCallsign('Q0ABC-7')!)).toBe(true);
  expect(await store.inbound.sendsLongMessages(parseCallsign('Q0ABC')!)).toBe(false);
  expect(await store.inbound.sendsLongMessages(parseCallsign('Q0XYZ')!)).toBe(false);
});
