/*
 * Runs app mail, e-mail and packet sessions against a test store opened before each test and
 * closed after it. The tests record mail through the message store, then read back messages and
 * threads to see what a repeat, an edit or a late delivery report changed. Steps within a test
 * build on each other: unread counts, archive marks and delivery states carry over from one call
 * to the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseCallsign } from '../core';
import { openTestStore } from '../test/test-store';
import type { AprsStore } from './aprs-store';
import type { AppMailInbound, EmailRow } from './message-mail';
import type { MessageStore } from './message-store';

let store: AprsStore;
let messages: MessageStore;
beforeEach(async () => {
  store = await openTestStore();
  messages = store.messages;
});
afterEach(() => store.close());

/**
 * The server id doubles as the time of sending, so a higher number is also a newer mail. Calling
 * twice with one number plays a repeated delivery.
 */
const answer = (serverId: number, extra: Partial<AppMailInbound> = {}) =>
  messages.recordAppMailInbound({
    thread: 'support',
    serverId,
    kind: 'manual',
    text: 'hi',
    sentAt: serverId,
    ...extra,
  });

test('mail of the back-end is filed once, and the words it mirrors disturb nobody', async () => {
  expect((await answer(17)).isNew).toBe(true);
  expect((await answer(17)).isNew).toBe(false);
  await messages.setThreadArchived('app:support', true, 20);
  // The user's own mirrored words add no unread mail and leave the thread archived: the count
  // stays 1, from mail 17.
  const own = await answer(18, { mine: true, kind: 'user', text: 'thanks' });
  expect(own.message).toMatchObject({ direction: 'out', state: 'acked' });
  expect(await messages.getThread('app:support')).toMatchObject({ unreadCount: 1, archivedAt: 20 });
  // Mail from the other side takes the thread out of the archive. Its text is blank, so the
  // preview shows the picture sign instead.
  await answer(19, { text: ' ', attachment: { name: 'map.png', kind: 'image', bytes: 5, blob: 'b1' } });
  expect(await messages.getThread('app:support')).toMatchObject({ lastMessageText: '\u{1F4F7}', archivedAt: null });
  expect(await messages.appMailAttachmentBlobs()).toEqual(['b1']);
  // Newest first. Mail 18 is missing because it is filed as outgoing.
  expect(await messages.listAppMailUnread()).toEqual([19, 17]);
  // No mail has the id 99, and the call passes over it. The next check asks for times after 99, so
  // a read time of 100 just counts.
  await messages.markAppMailRead([17, 99], 100);
  expect(await messages.listAppMailReadSince(99)).toMatchObject([{ createdAt: 17 }]);

  await answer(1, { thread: 'news' });
  expect(await messages.getThread('app:news')).toMatchObject({ muted: true });
});

test('an edit counts when it is newer, and shows where the old words stood', async () => {
  await answer(1, { text: 'old' });
  await messages.applyAppMailEdit({ serverId: 1, text: 'new', editedAt: 5 });
  // This edit carries the same time as the one before. Equal is not newer, so "new" stays.
  await messages.applyAppMailEdit({ serverId: 1, text: 'stale', editedAt: 5 });
  expect(await messages.getThread('app:support')).toMatchObject({ lastMessageText: 'new' });
  expect(await messages.searchMessages('new')).toMatchObject([{ editedAt: 5 }]);
});

test('mail to the back-end waits until it is there', async () => {
  const attachment = { name: 'log.txt', kind: 'text', text: 'Grüße' };
  const mail = { thread: 'support', text: 'see log', createdAt: 5 };
  const first = await messages.recordAppMailOutbound({ ...mail, clientId: 'c1', attachment });
  await messages.recordAppMailOutbound({ ...mail, clientId: 'c2', attachment });
  // "Grüße" has five characters but seven bytes in UTF-8, as ü and ß take two each.
  expect(first).toMatchObject({ state: 'queued', attachment: { bytes: 7, blob: null } });
  await messages.markAppMailAttachmentUploaded(first.id, 'b2');
  await messages.resolveAppMailOutbound(['c1', 'unknown'], 9);
  // The first call has already settled c1 at 9, so this later time must not replace it. Inlining
  // comes too late for the same reason: the mail is no longer queued.
  await messages.resolveAppMailOutbound(['c1'], 10);
  await messages.inlineAppMailAttachment(first.id, 'too late');
  expect(await messages.getMessage(first.id)).toMatchObject({
    text: 'see log',
    resolvedAt: 9,
    attachment: { blob: 'b2' },
  });

  const [waiting, ...none] = await messages.listAppMailPending();
  expect(none).toEqual([]);
  await messages.inlineAppMailAttachment(waiting!.id, 'see log\nGrüße');
  expect(await messages.getMessage(waiting!.id)).toMatchObject({ text: 'see log\nGrüße', attachment: null });
  // A mail from the back-end joins the two outgoing ones, so that clearing has one row to drop and
  // two to keep.
  await answer(1);
  await messages.clearAppMailFromServer();
  expect((await messages.listMessages('app:support')).map((message) => message.wireId)).toEqual(['c1', 'c2']);
  expect((await messages.getThread('app:support'))?.unreadCount).toBe(0);
});

test('an e-mail is known by its id and by its words', async () => {
  const own = parseCallsign('Q0OWN')!;
  const mail: EmailRow = {
    id: 'em:1',
    address: ' Joe-2024@Example.com ',
    text: 'Hello\nJoe',
    preview: 'Hello',
    at: 5,
    own,
  };
  expect(await messages.recordEmailInbound(mail)).toMatchObject({
    isNew: true,
    message: { peer: 'joe-2024@example.com' },
  });
  // The same id with other words replaces the text without counting as new. The next step relies
  // on this: em:2 is recognised by the text "Hello" stored here.
  expect(await messages.recordEmailInbound({ ...mail, text: 'Hello' })).toMatchObject({
    isNew: false,
    message: { text: 'Hello' },
  });
  expect(await messages.recordEmailInbound({ ...mail, id: 'em:2', text: 'Hello' })).toMatchObject({
    isNew: false,
    message: { id: 'em:1' },
  });
  expect(await messages.listThreads()).toMatchObject([
    { id: 'email:joe-2024@example.com', lastMessageText: 'Hello', unreadCount: 1 },
  ]);

  for (const id of ['sent', 'cut off']) await messages.recordEmailOutbound({ ...mail, id, address: 'q0abc' });
  await messages.setEmailOutboundState('sent', 'transmitted', 10);
  // A failure can still turn into a delivery. The outcome's time moves from 20 to 30, while the
  // time of transmission stays 10.
  await messages.setEmailOutboundState('sent', 'failed', 20);
  await messages.setEmailOutboundState('sent', 'acked', 30);
  expect(await messages.failUnfinishedEmail(40)).toBe(1);
  expect(await messages.getMessage('sent')).toMatchObject({
    transmittedAt: 10,
    resolvedAt: 30,
    threadId: 'email:Q0ABC',
  });
  expect(await messages.getMessage('cut off')).toMatchObject({ state: 'failed', resolvedAt: 40 });
});

test('lines of a packet session are settled once', async () => {
  const line = { station: { call: 'q0bbs', ssid: 1 }, own: parseCallsign('Q0OWN')!, text: 'L', at: 5 };
  for (const id of ['a', 'b']) await messages.recordPacketOutbound({ ...line, id });
  expect((await messages.recordPacketInbound({ ...line, id: 'c' })).isNew).toBe(true);
  expect((await messages.recordPacketInbound({ ...line, id: 'c' })).isNew).toBe(false);
  await messages.setPacketOutboundState('a', 'acked', 10);
  // Line a was settled at 10, so this has no effect, and line b is the one left to fail below.
  await messages.setPacketOutboundState('a', 'failed', 20);
  expect(await messages.failUnfinishedPacket(30)).toBe(1);
  expect(await messages.listMessages('packet:Q0BBS-1')).toMatchObject([
    { state: 'acked', resolvedAt: 10 },
    { state: 'failed', resolvedAt: 30 },
    { state: null, peer: 'Q0BBS-1' },
  ]);
});
