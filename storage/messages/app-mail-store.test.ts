/*
 * Runs the app mail store against a fresh test store, and reads the results back through the
 * thread and message stores too, since filing a mail also changes its thread's preview, unread
 * count and archive state. The tests cover repeated and mirrored mail, copies from a backup,
 * edits, and outgoing mail from the queue until it is acknowledged.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTestStore } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import type { AppMailInbound } from './app-mail-store';

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

/**
 * The server id doubles as the sending time, so a higher id is also a later mail and the expected
 * orders follow from the ids alone.
 */
const answer = (serverId: number, extra: Partial<AppMailInbound> = {}) =>
  store.appMail.recordAppMailInbound({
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
  await store.threads.setThreadArchived('app:support', true, 20);
  // Mirrored words are filed as sent and already acknowledged. They neither raise the unread
  // count, which stays at 1 from mail 17, nor bring the thread out of the archive.
  const own = await answer(18, { mine: true, kind: 'user', text: 'thanks' });
  expect(own.message).toMatchObject({ direction: 'out', state: 'acked' });
  expect(await store.threads.getThread('app:support')).toMatchObject({ unreadCount: 1, archivedAt: 20 });
  await answer(19, { text: ' ', attachment: { name: 'map.png', kind: 'image', bytes: 5, blob: 'b1' } });
  expect(await store.threads.getThread('app:support')).toMatchObject({
    lastMessageText: '\u{1F4F7}',
    archivedAt: null,
  });
  expect(await store.appMail.appMailAttachmentBlobs()).toEqual(['b1']);
  // Mail 18 is missing because it is outgoing. The id 99 below belongs to no mail and must do no
  // harm.
  expect(await store.appMail.listAppMailUnread()).toEqual([19, 17]);
  await store.appMail.markAppMailRead([17, 99], 100);
  expect(await store.appMail.listAppMailReadSince(99)).toMatchObject([{ createdAt: 17 }]);

  await answer(1, { thread: 'news' });
  expect(await store.threads.getThread('app:news')).toMatchObject({ muted: true });
});

test.each(['merge', 'restore'] as const)('mail that a backup has brought is no new one (%s)', async (mode) => {
  await answer(17);
  const other = await openTestStore();
  await other.importBackup(await store.exportBackup({ now: 20 }), { mode, now: 20 });
  const mail = { thread: 'support', serverId: 17, kind: 'manual', text: 'hi', sentAt: 17 };
  expect((await other.appMail.recordAppMailInbound(mail)).isNew).toBe(false);
  expect(await other.messages.listMessages('app:support')).toHaveLength(1);
  await other.close();
});

test('an edit counts when it is newer, and shows where the old words stood', async () => {
  await answer(1, { text: 'old' });
  await store.appMail.applyAppMailEdit({ serverId: 1, text: 'new', editedAt: 5 });
  // It carries the same edit time as the one before, 5, and only a strictly later time replaces
  // the text.
  await store.appMail.applyAppMailEdit({ serverId: 1, text: 'stale', editedAt: 5 });
  expect(await store.threads.getThread('app:support')).toMatchObject({ lastMessageText: 'new' });
  expect(await store.messages.searchMessages('new')).toMatchObject([{ editedAt: 5 }]);
});

test('mail to the back-end waits until it is there', async () => {
  const attachment = { name: 'log.txt', kind: 'text', text: 'Grüße' };
  const mail = { thread: 'support', text: 'see log', createdAt: 5 };
  const first = await store.appMail.recordAppMailOutbound({ ...mail, clientId: 'c1', attachment });
  await store.appMail.recordAppMailOutbound({ ...mail, clientId: 'c2', attachment });
  // Five letters make 7 bytes, as ü and ß take two each in UTF-8.
  expect(first).toMatchObject({ state: 'queued', attachment: { bytes: 7, blob: null } });
  await store.appMail.markAppMailAttachmentUploaded(first.id, 'b2');
  await store.appMail.resolveAppMailOutbound(['c1', 'unknown'], 9);
  // By now c1 is no longer queued, so its time stays 9 and the inlining that follows changes
  // nothing either.
  await store.appMail.resolveAppMailOutbound(['c1'], 10);
  await store.appMail.inlineAppMailAttachment(first.id, 'too late');
  expect(await store.messages.getMessage(first.id)).toMatchObject({
    text: 'see log',
    resolvedAt: 9,
    attachment: { blob: 'b2' },
  });

  const [waiting, ...none] = await store.appMail.listAppMailPending();
  expect(none).toEqual([]);
  await store.appMail.inlineAppMailAttachment(waiting!.id, 'see log\nGrüße');
  expect(await store.messages.getMessage(waiting!.id)).toMatchObject({ text: 'see log\nGrüße', attachment: null });
  await answer(1);
  await store.appMail.clearAppMailFromServer();
  // c1 stays although it is acknowledged: clearing goes by the id's prefix, not by the state.
  expect((await store.messages.listMessages('app:support')).map((message) => message.wireId)).toEqual(['c1', 'c2']);
  expect((await store.threads.getThread('app:support'))?.unreadCount).toBe(0);
});
