/*
 * Runs the mail client against a fake back-end and a test store, and checks what it asks for, what
 * it files and when it asks again. The clock stands still in `now` until a test moves it, so waits
 * are tested to the millisecond. Progress survives in a state file, which is removed before each
 * test, while a second client within one test picks it up. Replies are set by path, and the
 * requests that were recorded are then read back.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { dataFolder } from '../native/data-folder';
import type { AprsStore } from '../storage';
import { type BackEndReply, FakeBackEnd } from '../test/fake-back-end';
import { openTestStore } from '../test/test-store';
import type { AppMailSyncRequest } from './app-mail';
import { AppMailClient, type AppMailClientOptions } from './app-mail-client';

const SYNC = '/api/mail/sync';
const START = 1_000_000;
const backEnd = new FakeBackEnd();
let store: AprsStore;
let now: number;

beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());
beforeEach(async () => {
  // The client saves its cursor and the time of its next poll here; left in place, they would
  // carry over into the next test.
  rmSync(join(dataFolder(), 'documents', 'app-mail.json'), { force: true });
  backEnd.requests.length = 0;
  store = await openTestStore();
  now = START;
});

function client(options: Partial<AppMailClientOptions> = {}) {
  return new AppMailClient({
    appMail: store.appMail,
    auth: () => ({ authorization: 'Bearer token' }),
    // Reads the variable at each call, so a test that moves `now` moves the clock of a client it
    // has already made.
    now: () => now,
    device: () => ({ appVersion: '1' }),
    diagnostics: () => 'facts',
    baseUrl: `${backEnd.url}/`,
    ...options,
  });
}

const asked = () => backEnd.to(SYNC).map(({ body }) => body as AppMailSyncRequest);
/**
 * The client id is also the text, so a mail can be recognised by either.
 */
const write = (clientId: string, attachment?: { name: string; kind: string; text: string }) =>
  store.appMail.recordAppMailOutbound({ thread: 'support', text: clientId, clientId, createdAt: now, attachment });
const mail = (id: number, more = {}) => ({
  id,
  thread: 'support',
  kind: 'manual',
  body: `mail ${id}`,
  sentAt: 5,
  ...more,
});
const texts = async () => (await store.messages.listMessages('app:support')).map(({ text }) => text);

test('one exchange sends what waits and files what is new; the next ones go on from there', async () => {
  const onDelivered = vi.fn();
  const onReadElsewhere = vi.fn();
  const app = client({ onDelivered, onReadElsewhere });
  await write('c1');
  backEnd.reply(SYNC, {
    body: {
      messages: [mail(1), mail(2, { kind: 'user', body: 'from my phone' }), mail(3), mail(4)],
      edits: [{ id: 1, body: 'mail one', editedAt: 6 }],
      deletes: [4],
      read: [3],
      stored: ['c1'],
      cursor: 4,
      editCursor: 6,
      nextPollSeconds: 60,
    },
  });
  // Mail 2 has the kind of the user's own words and is filed without counting as new. Arrivals are
  // collected before edits and deletes are applied, so mail 1 has its old text and mail 4 is still
  // listed.
  expect((await app.syncNow('foreground'))?.map(({ text }) => text)).toEqual(['mail 1', 'mail 3', 'mail 4']);
  expect(await texts()).toEqual(expect.arrayContaining(['mail one', 'from my phone', 'mail 3', 'c1']));
  expect(await texts()).toHaveLength(4);
  expect(await store.appMail.listAppMailPending()).toEqual([]);
  expect(onReadElsewhere).toHaveBeenCalledWith(1);
  expect(onDelivered).toHaveBeenCalledOnce();
  expect(backEnd.to(SYNC)[0]?.headers.authorization).toBe('Bearer token');

  backEnd.reply(SYNC, { body: {} });
  // The answer asked for 60 seconds, so one millisecond less still holds the timer back.
  now = START + 59_999;
  expect(await app.syncNow('timer')).toBeNull();
  expect(asked()).toHaveLength(1);
  // A new start remembers where it was.
  await store.threads.markThreadRead('app:support', START + 1);
  expect(await client().syncNow('thread-open')).toEqual([]);
  // Mail 3 was marked as read while the first answer was being filed, after the list of readings
  // had been taken, so it is reported only now.
  expect(asked()[1]).toMatchObject({ cursor: 4, editedSince: 6, messages: [], reads: [3, 1], unread: [] });
});

test('without credentials nothing is sent, and only one exchange runs at a time', async () => {
  expect(await client({ auth: () => null }).syncNow('send')).toBeNull();
  backEnd.reply(SYNC, { body: {} });
  const app = client();
  // The first call marks itself as under way before it awaits anything, so the second finds it
  // busy and gets null.
  expect(await Promise.all([app.syncNow('send'), app.syncNow('push')])).toEqual([[], null]);
  expect(asked()).toHaveLength(1);
});

test('mail that is written while an exchange is under way waits for the timer, not for the hour to pass', async () => {
  const app = client();
  backEnd.reply(SYNC, async () => {
    // Mail is written only during the first request, whose outbox was already read as empty.
    if (asked().length > 1) return { body: {} };
    await write('c1');
    expect(await app.syncNow('send')).toBeNull();
    return { body: {} };
  });
  await app.syncNow('thread-open');
  // The refused call left a note that lets the first tick through despite the wait. That exchange
  // clears the note, so the second tick sends nothing.
  for (let ticks = 0; ticks < 2; ticks++) await app.syncNow('timer');
  expect(asked().map(({ messages }) => messages.length)).toEqual([0, 1]);
});

test.each<[string, BackEndReply, number]>([
  ['a broken connection', 'break', 300_000],
  ['an error', { status: 500 }, 300_000],
  ['an answer that is none', { body: 'ok' }, 300_000],
  ['a refusal as too large', { status: 413 }, 5_000],
])('after %s the mail waits and the timer comes back later', async (_, reply, pause) => {
  const app = client();
  await write('c1');
  backEnd.reply(SYNC, reply);
  expect(await app.syncNow('send')).toBeNull();
  expect(await store.appMail.listAppMailPending()).toHaveLength(1);
  now = START + pause - 1;
  await app.syncNow('timer');
  expect(asked()).toHaveLength(1);
  // At exactly the end of the pause the remaining wait is 0, and the timer goes through.
  now++;
  backEnd.reply(SYNC, { body: {} });
  expect(await app.syncNow('timer')).toEqual([]);
  expect(asked()).toHaveLength(2);
});

test('a smaller request follows one that was too large, and the rest of the outbox soon after', async () => {
  const app = client();
  for (const id of ['c1', 'c2', 'c3']) await write(id);
  // Three of these mails are too large for this many bytes, two are not.
  const limit = 350;
  backEnd.reply(SYNC, ({ body }) => {
    const { messages } = body as AppMailSyncRequest;
    if (JSON.stringify(body).length > limit) return { status: 413, body: { maxBytes: limit } };
    return { body: { stored: messages.map(({ clientId }) => clientId) } };
  });
  await app.syncNow('send');
  now += 5_000;
  expect(await app.syncNow('timer')).toEqual([]);
  // Two of three mails were stored, so the client comes back after 5 seconds, although the answer
  // named no time of its own.
  now += 5_000;
  await app.syncNow('timer');
  expect(asked().map(({ messages }) => messages.map(({ clientId }) => clientId))).toEqual([
    ['c1', 'c2', 'c3'],
    ['c1', 'c2'],
    ['c3'],
  ]);
});

test('when the install joins or leaves an account, its mailbox is fetched once from the start', async () => {
  const onScope = vi.fn();
  const app = client({ onScope });
  let scope = 'acct-7';
  let id = 1;
  backEnd.reply(SYNC, () => ({ body: { scope, cursor: 9, messages: [mail(id)] } }));
  expect((await app.syncNow('foreground'))?.map(({ text }) => text)).toEqual(['mail 1']);
  expect(onScope).toHaveBeenLastCalledWith('restart', 'acct-7');
  // The first answer names another scope, so its mail isn't filed; the second request begins at 0
  // again and brings the mail.
  expect(asked().map(({ cursor }) => cursor)).toEqual([0, 0]);

  scope = 'install';
  id = 2;
  await app.syncNow('foreground');
  expect(onScope).toHaveBeenLastCalledWith('clear', 'install');
  expect(await texts()).toEqual(['mail 2']);
  // The third request still goes on from cursor 9; its answer reveals the change, and the fourth
  // starts over.
  expect(asked().map(({ cursor }) => cursor)).toEqual([0, 0, 9, 0]);

  // A scope that changes in every answer isn't followed for ever.
  backEnd.reply(SYNC, () => ({ body: { scope: `acct-${asked().length}` } }));
  expect(await app.syncNow('foreground')).toEqual([]);
  // Requests five and six each get a new scope, but an exchange starts over just once, so there is
  // no seventh.
  expect(asked()).toHaveLength(6);
});

// An id travels with the mail, a 404 puts the log into the text, and after a 500 the mail stays
// behind until a later exchange.
test.each([
  [{ body: { id: 'blob-1' } }, 'c1', 'blob-1'],
  [{ status: 404 }, 'c1\n\nlog', undefined],
  [{ status: 500 }, null, null],
])('an attachment whose upload is answered with %j', async (reply, body, blob) => {
  await write('c1', { name: 'log.txt', kind: 'support', text: 'log' });
  backEnd.reply('/api/attachments', reply);
  backEnd.reply(SYNC, { body: {} });
  await client().syncNow('send');
  expect(backEnd.to('/api/attachments')[0]?.body).toEqual({ kind: 'support', text: 'log' });
  const [sent] = asked()[0]?.messages ?? [];
  expect(sent?.body ?? null).toBe(body);
  // Null means that no mail was sent, undefined that it went without an attachment.
  expect(sent ? sent.attachment?.id : null).toBe(blob);
});
