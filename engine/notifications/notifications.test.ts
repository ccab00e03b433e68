/*
 * Runs the notifications as a whole against a fake system, and the response relay and the desktop
 * schedule on their own. The fake records what was posted, shown and planned, and the tests
 * compare these records after each step. Several start two calls side by side to see that their
 * order holds. All share one driven clock that carries its time from test to test, so they count
 * from differences or pass in their own moment.
 */
import { expect, test } from 'vitest';
import { readAppLog } from '../../foundation/logs/app-log';
import type { Message } from '../../storage';
import { DrivenTime } from '../../test/driven-time';
import { NO_PUSH, type NotificationTap } from './api';
import {
  DEFAULT_ACTION,
  type NotificationBackend,
  type NotificationRequest,
  type NotificationResponse,
  type ResponseListener,
} from './back-end';
import { createDesktopSchedule } from './desktop-schedule';
import { createNotifications } from './notifications';
import { createResponseRelay } from './response-relay';

/** A phone's notifications; `tellsWhatIsShown` false makes it a desktop. */
class FakeSystem implements NotificationBackend {
  /**
   * Holds each post that went through, in order, while `shown` keeps just the latest for an
   * identifier. An update thus adds a post but no entry there.
   */
  readonly posts: NotificationRequest[] = [];
  readonly shown = new Map<string, NotificationRequest>();
  readonly planned = new Map<string, NotificationRequest>();
  readonly channels: string[] = [];
  /**
   * The two switches can be turned in the middle of a test, to let a call fail and the next one
   * succeed.
   */
  refusesChannels = false;
  refusesPosts = false;
  readonly push = NO_PUSH;
  readonly presented: NotificationBackend['presented'];
  private readonly listeners = new Set<ResponseListener>();

  constructor({ tellsWhatIsShown = true } = {}) {
    // Null makes the code under test fall back on its own memory. The list gives only identifier
    // and data, so a dismissal can't lean on titles or channels.
    this.presented = tellsWhatIsShown
      ? {
          list: async () => [...this.shown].map(([identifier, { data }]) => ({ identifier, data })),
          dismiss: async (identifier) => void this.shown.delete(identifier),
        }
      : null;
  }

  readonly settings = {
    setPresentationHandler() {},
    createChannel: async ({ id }: { readonly id: string }) => {
      if (this.refusesChannels) throw new Error('no channels today');
      this.channels.push(id);
    },
    // Refused in every test, so a setup that answers true below does so without any buttons.
    createCategory: async () => {
      throw new Error('no buttons');
    },
  };
  readPermission = async () => true;
  askPermission = async () => true;
  async setBadgeCount() {}

  async scheduleNotification(request: NotificationRequest): Promise<void> {
    // Gives way before anything is recorded, so a caller that doesn't wait for the post finds
    // nothing on show yet.
    await null;
    if (this.refusesPosts) throw new Error('not now');
    // A post without an identifier is numbered by those before it, beginning with `post 0`, so
    // that it doesn't replace another.
    const identifier = request.identifier ?? `post ${this.posts.length}`;
    // Planned requests stay out of `posts` and `shown`; nothing here ever makes them due.
    if (request.at !== undefined) {
      this.planned.set(identifier, request);
      return;
    }
    this.posts.push(request);
    this.shown.set(identifier, request);
  }

  async listScheduled(): Promise<string[]> {
    return [...this.planned.keys()];
  }

  async cancelScheduled(identifier: string): Promise<void> {
    // The removal lands a turn after the call, which leaves room for two plans to overlap.
    await null;
    this.planned.delete(identifier);
  }

  addResponseListener(listener: ResponseListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** The user clicks. Answers how many took it. */
  click(response: Partial<NotificationResponse>): number {
    const whole = { actionIdentifier: DEFAULT_ACTION, identifier: 'clicked', data: {}, ...response };
    // A filter calls every listener, even after one has taken the click, so that two takers would
    // be counted as 2.
    return [...this.listeners].filter((listener) => listener(whole)).length;
  }
}

const time = new DrivenTime();
const PART = { id: 'in:1', peer: 'Q1ABC', own: 'Q0OWN', threadId: 'direct:Q1ABC', text: 'one', createdAt: 0 };
/**
 * The cast lets a message pass with just these few fields.
 */
const part = (id: string, text: string) => ({ ...PART, id, text }) as Message;

test('the parts of a long message share a notification, which alerts again once it was taken away', async () => {
  const phone = new FakeSystem();
  const notifications = createNotifications(phone, time);
  // The message's own text is only "…", so a body taken from there instead of from the parts
  // wouldn't match.
  const later = (id: string, text: string) =>
    notifications.notifyInboundMessage(part(id, '…'), { parts: { key: 'in:1', text, later: true } });
  // The later part is handed over before the first is on show. It can become an update only if it
  // waits its turn.
  await Promise.all([
    notifications.notifyInboundMessage(part('in:1', 'one'), { parts: { key: 'in:1', text: 'one', later: false } }),
    later('in:2', 'one two'),
  ]);
  expect(phone.posts.map(({ channel, data }) => [channel, data.quiet])).toEqual([
    ['messages', undefined],
    ['message-parts', true],
  ]);
  expect([...phone.shown]).toMatchObject([['message:in:1', { title: 'Q1ABC', body: 'one two' }]]);

  await notifications.dismissThreadNotifications('direct:Q1ABC');
  expect(phone.shown.size).toBe(0);
  // Its notification was dismissed, so this part alerts on the ordinary channel, still under the
  // id of the first.
  await later('in:3', 'one two three');
  expect(phone.posts.at(-1)).toMatchObject({ channel: 'messages', body: 'one two three', data: { messageId: 'in:1' } });

  // Somebody reads the conversation while its next notification is on the way.
  await Promise.all([later('in:4', 'one two three four'), notifications.dismissThreadNotifications('direct:Q1ABC')]);
  expect(phone.shown.size).toBe(0);
});

test('what was delivered after all takes its notification along, and no other', async () => {
  const phone = new FakeSystem();
  const notifications = createNotifications(phone, time);
  // This notification has a message id in its data as well, and all three belong to one thread.
  // Neither fact may get it or out:2 dismissed along with out:1.
  await notifications.notifyInboundMessage(part('in:1', 'one'), {});
  for (const id of ['out:1', 'out:2']) await notifications.notifyDeliveryFailed(part(id, 'call me'), 'waiting');
  await notifications.dismissDeliveryFailed(['out:1']);
  expect([...phone.shown.values()].map(({ data }) => data.messageId)).toEqual(['in:1', 'out:2']);
});

test('a desktop, which can’t say what is shown, alerts once in half an hour for such a message', async () => {
  const desktop = new FakeSystem({ tellsWhatIsShown: false });
  const notifications = createNotifications(desktop, time);
  const post = (later: boolean) =>
    notifications.notifyInboundMessage(part('in:1', 'one'), { parts: { key: 'in:1', text: 'one', later } });
  // The refused post must leave no memory behind: the later part that follows alerts and becomes
  // the first entry in `posts`.
  desktop.refusesPosts = true;
  await post(false);
  desktop.refusesPosts = false;
  await post(true);
  expect(desktop.posts).toHaveLength(1);
  // One millisecond short of the half hour the part is held back; one more reaches the limit, and
  // it alerts again.
  time.sleep(1_799_999);
  await post(true);
  expect(desktop.posts).toHaveLength(1);
  time.sleep(1);
  await post(true);
  expect(desktop.posts).toHaveLength(2);
});

test('a new plan takes the place of the old one, also while that is still being made', async () => {
  const phone = new FakeSystem();
  const notifications = createNotifications(phone, time);
  // Twenty seconds long, which the text gives as 1 min; 44.6 is rounded to 45° and 91 becomes E.
  const pass = (riseAt: number) => ({ riseAt, setAt: riseAt + 20_000, maxElevation: 44.6, maxAzimuth: 91 });
  const minutes = (count: number) => count * 60_000;
  // Planned at minute 1, so the reminder for that very minute is left out and only minute 9
  // remains.
  await notifications.scheduleNetReminders([minutes(1), minutes(9)], 'HOTG', minutes(1));
  // The second plan starts before the first is finished, and nothing of the passes at 30 and 60
  // may stay. For the pass at minute 7, a lead of 5 falls at minute 2; leads of 7 and 10 fall at 0
  // and -3, which isn't ahead of 0, so they are dropped.
  await Promise.all([
    notifications.scheduleIssPassAlerts([pass(minutes(30)), pass(minutes(60))], [5], 0),
    notifications.scheduleIssPassAlerts([pass(minutes(7))], [5, 7, 10], 0),
  ]);
  expect([...phone.planned.keys()]).toEqual([`net-reminder:${minutes(9)}`, `iss-pass:${minutes(7)}:5`]);
  expect(phone.planned.get(`iss-pass:${minutes(7)}:5`)).toMatchObject({
    at: minutes(2),
    title: 'ISS pass in 5 min',
    body: '1 min, up to 45° in the E · 145.825 MHz, path ARISS',
  });
  // At minute 3 the leads of 10 and 15 are long past. A pass marked late still gets one alert, a
  // millisecond from now, with the time that is left: 7 - 3 = 4 minutes.
  await notifications.scheduleIssPassAlerts([{ ...pass(minutes(7)), isLate: true }], [10, 15], minutes(3));
  expect(phone.planned.get(`iss-pass:${minutes(7)}:4`)).toMatchObject({
    at: minutes(3) + 1,
    title: 'ISS pass in 4 min',
  });
  // The cancelling comes while the plan is being made and has the last word, but leaves the net
  // reminder alone.
  await Promise.all([
    notifications.scheduleIssPassAlerts([pass(minutes(40))], [5], 0),
    notifications.cancelIssPassAlerts(),
  ]);
  expect([...phone.planned.keys()]).toEqual([`net-reminder:${minutes(9)}`]);
});

test.each<[string, Partial<NotificationResponse>, unknown[]]>([
  ['a click leads to the thread', { data: { threadId: 'direct:Q1ABC' } }, [{ threadId: 'direct:Q1ABC', route: null }]],
  ['or to its screen', { data: { route: '/files' } }, [{ threadId: null, route: '/files' }]],
  ['but to no other address', { data: { route: 'https://elsewhere.example', url: 'https://elsewhere.example' } }, []],
  [
    'a reply goes to its thread, also without words',
    { actionIdentifier: 'message-reply', data: { threadId: 'direct:Q1ABC' } },
    [{ kind: 'reply', threadId: 'direct:Q1ABC', text: '' }],
  ],
  ['one without a thread goes nowhere', { actionIdentifier: 'message-read' }, []],
  ['a button names its message', { actionIdentifier: 'retry-now', data: { messageId: 'out:1' } }, ['retry-now out:1']],
])('%s', (_, response, expected) => {
  const phone = new FakeSystem();
  const notifications = createNotifications(phone, time);
  // All three kinds of listener write into one list, so each row also shows that the other two
  // stayed silent.
  const answers: unknown[] = [];
  notifications.onNotificationTap((tap: NotificationTap) => answers.push(tap));
  notifications.onConversationAction((action) => answers.push(action));
  notifications.onNotificationAction((action, messageId) => answers.push(`${action} ${messageId}`));
  // Taken exactly once in every row, also in those where no listener hears of it: a click that
  // leads nowhere isn't kept waiting.
  expect(phone.click(response)).toBe(1);
  expect(answers).toEqual(expected);
});

test('a click waits for whoever can answer it, and for a minute only', async () => {
  const relay = createResponseRelay(time);
  const click = (identifier: string) => relay.deliver({ actionIdentifier: 'retry-now', identifier, data: {} });
  const taken: string[] = [];
  // Declines everything, so its presence alone must not count as an answer.
  relay.add(() => false);
  click('first');
  // Takes the place of the first, since only the latest unanswered click is kept.
  click('second');
  await time.advance(59_000);
  // `push` returns the new length, so this listener takes whatever it gets. It receives the second
  // click on being added, 59 seconds after it was made, and the third directly.
  const end = relay.add(({ identifier }) => taken.push(identifier) > 0);
  click('third');
  end();
  click('fourth');
  // The fourth came after the listener had left. Its minute runs out here, so the one added next
  // gets nothing and the log tells of it.
  await time.advance(60_000);
  relay.add(({ identifier }) => taken.push(identifier) > 0);
  expect(taken).toEqual(['second', 'third']);
  expect(readAppLog().at(-1)).toContain(
    'a notification button retry-now went unanswered: the app was not ready in time',
  );
  expect(time.waits).toEqual([]);
});

test('reminders that nobody else keeps come in time, or not at all once they are five minutes late', async () => {
  const log: string[] = [];
  const schedule = createDesktopSchedule({
    timing: time,
    show: async ({ identifier }) => log.push(identifier),
    onDropped: ({ identifier }, latenessMs) => log.push(`${identifier} ${latenessMs} ms late`),
  });
  const start = time.now();
  const add = (identifier: string, inMs: number) =>
    schedule.add({ identifier, at: start + inMs, title: '', data: {}, channel: 'iss-passes' });
  // Both are overdue when added, so they are settled at once without waiting for a tick. Exactly
  // 300,000 ms late is still shown; one more is dropped.
  add('just in time', -300_000);
  add('too late', -300_001);
  add('moved', 1000);
  // The same identifier replaces the entry for 1000 ms; otherwise the tick at 30 seconds would
  // show it.
  add('moved', 60_000);
  add('cancelled', 30_000);
  schedule.cancel('cancelled');
  // Ticks come at 30 and 60 seconds. The first would have shown the cancelled one; the second, a
  // millisecond after this, finds the moved one due.
  await time.advance(59_999);
  expect(log).toEqual(['just in time', 'too late 300001 ms late']);
  await time.advance(1);
  expect(log.at(-1)).toBe('moved');
  // With the last reminder gone, the schedule must not set another timer.
  expect(time.waits).toEqual([]);
});

test('a phone that refuses a channel is asked again, and shows the message all the same', async () => {
  const phone = new FakeSystem();
  const notifications = createNotifications(phone, time);
  phone.refusesChannels = true;
  expect(await notifications.setupNotifications()).toBe(false);
  await notifications.notifyEmergency('Q1ABC');
  expect(phone.posts).toMatchObject([{ title: 'EMERGENCY — Q1ABC', channel: 'emergency' }]);
  phone.refusesChannels = false;
  expect([await notifications.setupNotifications(), await notifications.setupNotifications()]).toEqual([true, true]);
  // Ten is the length of CHANNELS, so of the two setups that succeeded only one created them. The
  // console's channel isn't among them.
  expect(phone.channels).toHaveLength(10);
});
