import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { NO_PUSH } from '../../../engine/notifications/api';
import { clearAppLog, readAppLog } from '../../../foundation/logs/app-log';
import { FakeBackEnd } from '../../../test/fake-back-end';
import { handleIosWake, handlePush, setPushWakeHandler, takePushInFront } from './push-handling';
import { readPush } from './push-payload';
import { PushRegistration } from './push-registration';

let happened: unknown[];
const notices = {
  notifyConsoleAlert: async (...alert: unknown[]) => void happened.push(['alert', ...alert]),
  notifyBackgroundMessage: async (...message: unknown[]) => void happened.push(message),
  notifyBackgroundMail: async (text: string) => void happened.push(['mail', text]),
  dismissThreadNotifications: async (threadId: string) => void happened.push(['dismissed', threadId]),
};

beforeEach(() => {
  happened = [];
  clearAppLog();
});
// Without this a handler set by one test would stay in the module, and the next would see wake-ups
// where it expects notifications.
afterEach(() => setPushWakeHandler(null));

const ofMessage = { type: 'message', sender: 'Q1ABC', text: 'Hello' };

// Each row gives the push, the notifications shown while no station runs, and the kind that wakes
// one that does. A null kind means that the push is ignored either way.
test.each<[push: object, shown: unknown[], wakes: string | null]>([
  [ofMessage, [['Q1ABC', 'Hello', 'Q1ABC']], 'records'],
  [{ ...ofMessage, threadId: 'direct:Q1ABC' }, [['Q1ABC', 'Hello', 'direct:Q1ABC']], 'records'],
  [{ ...ofMessage, text: '' }, [], null],
  [{ ...ofMessage, type: 'missed' }, [['Q1ABC', 'Hello', 'direct:Q1ABC', '/']], 'missed'],
  [{ type: 'mail', thread: 'support', text: 'Hi' }, [['mail', 'Hi']], 'mail'],
  [{ type: 'mail', thread: 'support' }, [], 'mail'],
  [{ type: 'mail', thread: 'news', text: 'Hi' }, [], 'mail'],
  [{ type: 'lease' }, [], 'lease'],
  [
    { type: 'read', threads: 'a\n\nb' },
    [
      ['dismissed', 'a'],
      ['dismissed', 'b'],
    ],
    'records',
  ],
  [{ type: 'unheard of' }, [], null],
])('push %o shows %o, or wakes the running station for "%s"', async (data, shown, wakes) => {
  await handlePush({ data }, notices);
  expect(happened).toEqual(shown);
  // The user has clicked a notification that was a push.
  await handlePush({ actionIdentifier: 'default', data }, notices);
  // Still the same list: the click carries the same data, but its actionIdentifier makes
  // handlePush return before reading it.
  expect(happened).toEqual(shown);

  happened = [];
  setPushWakeHandler(async (kind) => void happened.push(kind));
  await handlePush({ data }, notices);
  // The kind stands alone here, which also proves that a running station replaces the notification
  // instead of adding to it.
  expect(happened).toEqual(wakes === null ? [] : [wakes]);
});

test('an alert is shown whether the station runs or not', async () => {
  setPushWakeHandler(async (kind) => void happened.push(kind));
  await handlePush({ data: { type: 'alert', alertTitle: 'Disk', url: 'https://back.end/admin' } }, notices);
  // The alert came without a body, which arrives as null, and the running station was not woken.
  expect(happened).toEqual([['alert', 'Disk', null, 'https://back.end/admin']]);
});

test('a phone that shows pushes itself leaves the app what is not to be shown', async () => {
  const read = { type: 'read', threads: 'a' };
  // The innermost record of wrapped(4) sits at depth 4, the last that unwrapped looks at; with
  // five layers it is at depth 5 and the result is null.
  const wrapped = (layers: number): unknown => (layers === 0 ? read : { body: wrapped(layers - 1) });
  expect([readPush({ data: JSON.stringify(read) }), readPush(wrapped(4)), readPush(wrapped(5))]).toEqual([
    ['a'],
    ['a'],
    null,
  ]);
  setPushWakeHandler(async (kind) => void happened.push(kind));
  // The message at the end leaves no trace in `happened`, because handleIosWake acts on "read" and
  // "lease" alone.
  for (const payload of [wrapped(1), { userInfo: { type: 'lease' } }, { data: ofMessage }]) {
    await handleIosWake(payload, notices);
  }
  expect(happened).toEqual(['records', 'lease']);
});

test('in front of the user the running station takes a push, and the system shows all others', async () => {
  const pushes = [
    { aps: { alert: 'Hello' }, ...ofMessage },
    { type: 'missed' },
    { type: 'mail', thread: 'news' },
    { type: 'read' },
    { body: '{"type":"lease"}' },
    { type: 'alert', alertTitle: 'Disk' },
    'message',
    undefined,
  ];
  expect(pushes.filter(takePushInFront)).toEqual([]);
  // The handler fails after noting its kind. The pushes must count as taken all the same, since
  // takePushInFront answers without waiting for the station.
  setPushWakeHandler(async (kind) => {
    happened.push(kind);
    throw new Error('offline');
  });
  // A bare type is enough for the station, which fetches the rest itself. Only the lease is looked
  // for inside wrappings; the others need their type at the top.
  expect(pushes.map(takePushInFront)).toEqual([true, true, true, true, true, false, false, false]);
  expect(happened).toEqual(['records', 'missed', 'mail', 'records', 'lease']);
});

const backEnd = new FakeBackEnd();
beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());

test('the back-end learns where it can wake this device, and anew whenever that changes', async () => {
  let given: string | null = null;
  let changed: ((token: string) => void) | null = null;
  const registration = new PushRegistration({
    baseUrl: backEnd.url,
    auth: async () => ({ authorization: 'Bearer x' }),
    push: {
      ...NO_PUSH,
      // Reads `given` at each call, so the token assigned further down is found by the next
      // update.
      devicePushToken: async () => given,
      onDevicePushToken: (listener) => {
        changed = listener;
        return () => {
          changed = null;
        };
      },
    },
  });
  const PATH = '/api/push/token';
  const bodies = () => backEnd.to(PATH).map(({ body }) => body);
  await registration.update(null);
  // Without a token, send returns before it asks the back-end anything.
  expect(bodies()).toEqual([]);

  given = 'first';
  // Four updates make three requests: both refusals leave `told` unset, so the next update tries
  // again, and after the first 200 the facts are unchanged and the fourth sends nothing.
  for (const status of [500, 500, 200, 200]) {
    backEnd.reply(PATH, { status });
    await registration.update(null);
  }
  await registration.update(true);
  await registration.update(true);
  changed!('second');
  // The new token is sent without anyone awaiting it, hence the polling. The slice drops the two
  // refused requests; the repeated update(true) adds none.
  await expect
    .poll(() => bodies().slice(2))
    .toEqual([
      { kind: 'fcm', token: 'first' },
      { kind: 'fcm', token: 'first', messages: true },
      { kind: 'fcm', token: 'second', messages: true },
    ]);
  // A line is written only when the outcome differs from the last one, so two refusals make one
  // line, and so do all the successes after them.
  expect(readAppLog().map((line) => line.slice(line.indexOf('token')))).toEqual([
    'token (fcm): refused (HTTP 500)',
    'token (fcm): registered',
  ]);
  registration.stop();
  expect(changed).toBeNull();
});
