/*
 * Runs MissedMessages against a fake back-end and a clock that moves only when a test moves it.
 * The callbacks given to it write to the variables below, which are reset before each test, so a
 * test can read or change the cursor, the filed messages and the switch directly. Most requests
 * need a successful register() first. That also starts a catch-up in the background, which is why
 * many tests force one straight afterwards: the call joins the one that is running, and nothing is
 * left over to disturb later counts. The last two tests check the lists that registration is
 * given.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import type { AwaitingAck, MissedMessage } from '../../messaging/messaging-types';
import { DrivenTime } from '../../test/driven-time';
import { FakeCloud } from '../../test/fake-cloud';
import { MissedMessages } from './missed-messages';
import { quietList, watchedCalls } from './watched-calls';

/**
 * Enough to be noted, which takes a second, and too little for this device's clock to count as one
 * that still has to be set, which takes ten minutes.
 */
const AHEAD = 90_000;
const WATCH = '/api/watch';
const MISSED = '/api/watch/missed';
/**
 * A report is repeated after 600 seconds, well before its 900 seconds run out.
 */
const BEHIND = { refreshMs: 600_000, lifeSeconds: 900 };

let cloud: FakeCloud;
let time: DrivenTime;
let missed: MissedMessages;
let filed: readonly MissedMessage[];
let notes: string[];
let cursor: number | null;
let isEnabled: boolean;

beforeEach(async () => {
  time = new DrivenTime();
  cloud = new FakeCloud();
  cloud.now = () => time.now() + AHEAD;
  await cloud.start();
  filed = [];
  notes = [];
  cursor = null;
  isEnabled = true;
  missed = new MissedMessages({
    ...cloud.newInstall(),
    loadCursor: async () => cursor,
    async saveCursor(next) {
      cursor = next;
    },
    async file(messages) {
      filed = [...filed, ...messages];
      // These counts are what catchUp() adds up and answers.
      return messages.length;
    },
    enabled: () => isEnabled,
    note: (text) => notes.push(text),
    timing: time,
  });
});
afterEach(() => cloud.stop());

/** The back-end hears messages, a minute apart until now. */
function hear(count: number): void {
  // Counting down puts the oldest first: hear(5) begins with number 5, five minutes ago, and ends
  // with number 1, a minute ago.
  for (let n = count; n > 0; n--) {
    cloud.heard.push({ line: `Q1ABC>APRS::Q0OWN    :number ${n}`, at: cloud.now() - n * 60_000 });
  }
}

const asked = () => cloud.to(MISSED).map(({ query }) => query.since);

test('what was missed is filed page by page, once, and on the clock of this device', async () => {
  hear(5);
  cloud.pageSize = 2;
  expect(await missed.register(['Q0OWN'], [])).toBe(true);
  // A catch-up has begun by itself.
  expect(await missed.catchUp({ force: true })).toBe(5);
  // Five messages in pages of two take three requests. The first has no cursor to start from; the
  // others go on from where the page before ended.
  expect(asked()).toEqual([undefined, String(cloud.heard[1]!.at), String(cloud.heard[3]!.at)]);
  // The cursor stays on the back-end's clock; only the times of messages are converted. Here
  // 90,000 - 60,000 ms ahead becomes 60,000 ms ago.
  expect(cursor).toBe(cloud.now());
  expect(filed.at(-1)).toEqual({
    line: 'Q1ABC>APRS::Q0OWN    :number 1',
    receivedAt: time.now() - 60_000,
    acked: false,
  });
  expect(notes).toEqual([
    "server clock ahead of this device by 90000 ms (round trip 0 ms); missed messages are filed on this device's clock",
  ]);

  // Unforced and within 15 seconds of the last run, so nothing is asked.
  expect(await missed.catchUp()).toBe(0);
  await time.advance(15_000);
  await missed.catchUp();
  // The cursor is 15 seconds old by now, and the first page begins another 120 seconds before it,
  // for messages that reached the back-end late.
  expect(asked().slice(3)).toEqual([String(cloud.now() - 15_000 - 120_000)]);
  cursor = 100_000;
  cloud.pageSize = 100;
  await missed.catchUp({ force: true });
  // 100,000 - 120,000 would be negative, so it is held at 0.
  expect(asked().at(-1)).toBe('0');
});

test('what was missed in a night without power waits a minute for the clock to be set', async () => {
  const NIGHT = 8 * 3_600_000;
  cloud.now = () => time.now() + NIGHT;
  hear(1);
  await missed.register(['Q0OWN'], []);
  // The page did arrive, but with the clock eight hours behind it is neither filed nor is the
  // cursor moved, so the same message can be fetched again.
  expect(await missed.catchUp({ force: true })).toBe(0);
  time.setClock(NIGHT);
  cloud.now = () => time.now();
  // The held-back page counted as a failure, which has to be a minute old before catchUpIfStale()
  // asks again.
  await time.advance(60_000);
  expect(await missed.catchUpIfStale(180_000)).toBe(1);
  expect(filed).toMatchObject([{ receivedAt: cloud.heard[0]!.at }]);
});

test('a back-end that always has more is asked ten times, and a slow one says nothing about its clock', async () => {
  await missed.register(['Q0OWN'], []);
  await missed.catchUp({ force: true });
  notes = [];
  let until = 0;
  cloud.reply(MISSED, () => ({ body: { status: 'ok', until: ++until, more: true, messages: [{ line: 7 }, null] } }));
  await missed.catchUp({ force: true });
  // Each page moves the cursor, so the next catch-up can go on from 10. Entries that aren't
  // messages are dropped without failing their page.
  expect([until, cursor, filed]).toEqual([10, 10, []]);

  // A round trip over 4000 ms, or a negative one from a clock that was set back meanwhile, gives
  // no reading. With -1 the count stays at 1, although that reading would have differed enough for
  // a second note.
  for (const [trip, count] of [
    [4001, 0],
    [4000, 1],
    [-1, 1],
  ] as const) {
    cloud.reply(MISSED, () => {
      time.sleep(trip);
      return { body: { status: 'ok', until: time.now() - 60_000, more: false, messages: [] } };
    });
    await missed.catchUp({ force: true });
    expect(notes).toHaveLength(count);
  }
  // The back-end's time is compared with the middle of the round trip: 60,000 ms before the answer
  // is 58,000 ms before that middle.
  expect(notes[0]).toContain('server clock behind this device by 58000 ms (round trip 4000 ms)');
});

test('a failed catch-up skips nothing, and waits a minute before it is due again', async () => {
  await missed.register(['Q0OWN'], []);
  await missed.catchUp({ force: true });
  hear(4);
  cloud.pageSize = 2;
  const answer = cloud.heard.slice(0, 2);
  // The first page succeeds and promises more; the second fails.
  const replies = [{ body: { status: 'ok', until: answer[1]!.at, more: true, messages: answer } }, { status: 500 }];
  cloud.reply(MISSED, () => replies.shift()!);
  await time.advance(180_000);
  expect(await missed.catchUpIfStale(180_000)).toBe(2);
  // The cursor stands at the end of the page that was filed, so the rest is still to come.
  expect(cursor).toBe(answer[1]!.at);

  const before = cloud.to(MISSED).length;
  cloud.reply(MISSED, 'break');
  await time.advance(59_999);
  expect(await missed.catchUpIfStale(180_000)).toBe(0);
  expect(cloud.to(MISSED)).toHaveLength(before);
  // The minute after a failure binds only catchUpIfStale(); a direct call asks at once.
  await missed.catchUp();
  expect(cloud.to(MISSED)).toHaveLength(before + 1);
});

test('the back-end is told only what is new about the calls to watch', async () => {
  cloud.reply(WATCH, { status: 503 });
  // A refused list isn't remembered as told, so the same list is sent again below.
  expect(await missed.register(['Q0OWN'], [])).toBe(false);
  cloud.forInstalls(WATCH, (install) => {
    install.watch = { calls: [], quiet: [] };
    return {};
  });
  // Of these three, the second equals what was told and sends nothing. The third changes only the
  // quiet list, which is sent but starts no catch-up.
  for (const quiet of [[], [], ['N:QTH']]) expect(await missed.register(['Q0OWN'], quiet)).toBe(true);
  await missed.catchUp({ force: true });
  expect(cursor).not.toBeNull();
  expect(await missed.register([], [])).toBe(true);
  // Without calls the place reached is dropped as well, so watching again later begins without a
  // cursor.
  expect(cursor).toBeNull();
  expect(cloud.to(WATCH).map(({ method, body }) => [method, body])).toEqual([
    ['POST', { calls: ['Q0OWN'], quiet: [] }],
    ['POST', { calls: ['Q0OWN'], quiet: [] }],
    ['POST', { calls: ['Q0OWN'], quiet: ['N:QTH'] }],
    ['DELETE', null],
  ]);
});

test('a back-end that lost what to listen for is told again at once, and one that gave no answer a minute later', async () => {
  await missed.register(['Q0OWN'], ['N:QTH']);
  await missed.catchUp({ force: true });
  // In the first round the new registration is accepted; in the second it fails, which starts the
  // minute that is measured below.
  for (const status of [200, 503]) {
    cloud.requests.length = 0;
    cloud.reply(MISSED, { body: { status: 'not-watching' } });
    cloud.reply(WATCH, { status, body: {} });
    await time.advance(180_000);
    await missed.catchUpIfStale(180_000);
    expect(cloud.to(WATCH).map(({ body }) => body)).toEqual([{ calls: ['Q0OWN'], quiet: ['N:QTH'] }]);
  }
  await time.advance(59_999);
  // The catch-up itself isn't stale yet, so only the failed registration could cause a request
  // here.
  await missed.catchUpIfStale(180_000);
  expect(cloud.to(WATCH)).toHaveLength(1);
  await time.advance(1);
  await missed.catchUpIfStale(180_000);
  expect(cloud.to(WATCH)).toHaveLength(2);
});

test('a report that this device listens is repeated before it runs out, and while it isn’t believed', async () => {
  const reports = () => cloud.to('/api/watch/listening').map(({ body }) => body);
  await missed.setListening(true, BEHIND);
  // Nothing is registered yet, so there is nobody to report to.
  expect(reports()).toEqual([]);
  await missed.register(['Q0OWN'], []);
  cloud.reply('/api/watch/listening', { status: 500 });
  await missed.setListening(true, BEHIND);
  cloud.forInstalls('/api/watch/listening', () => ({}));
  // The 500 left no report on record, so this one goes out at once; the one at 599,999 ms is still
  // within the refresh time. That makes two.
  await missed.setListening(true, BEHIND);
  await time.advance(599_999);
  await missed.setListening(true, BEHIND);
  expect(reports()).toEqual(Array(2).fill({ listening: true, forSeconds: 900 }));
  // A changed answer doesn't wait for the refresh time; an unchanged one is repeated after it.
  await missed.setListening(false, BEHIND);
  await time.advance(600_000);
  await missed.setListening(false, BEHIND);
  expect(reports().slice(2)).toEqual(Array(2).fill({ listening: false, forSeconds: 900 }));
});

test('what was heard here is told in batches, by the number of a message or by its text', async () => {
  await missed.register(['Q0OWN'], []);
  const message = { peer: 'q1abc-7', own: 'Q0OWN', text: 'hi', wireId: null };
  missed.noteHave(message);
  // With the one above, that makes 250 keys: batches of 100, 100 and 50, two seconds apart.
  for (let n = 1; n < 250; n++) missed.noteHave({ ...message, wireId: String(n) });
  const sent = () => cloud.to('/api/watch/have').map(({ body }) => (body as { keys: string[] }).keys);
  await time.advance(1999);
  expect(sent()).toEqual([]);
  for (const [ms, batches] of [
    [1, [100]],
    [2000, [100, 100]],
    [2000, [100, 100, 50]],
  ] as const) {
    await time.advance(ms);
    // The timer doesn't wait for its request, so the arrival has to be polled for.
    await expect.poll(() => sent().map(({ length }) => length)).toEqual(batches);
  }
  // Both calls are put in capitals. A number follows a colon, a text without one follows a bar.
  expect(sent()[0]?.slice(0, 2)).toEqual(['Q1ABC-7>Q0OWN|hi', 'Q1ABC-7>Q0OWN:1']);
});

test('the back-end is asked for answers to the newest messages, and not while it fails', async () => {
  const awaited: readonly AwaitingAck[] = Array.from({ length: 25 }, (_, n) => ({
    id: `m${n}`,
    from: 'Q0OWN',
    to: 'Q1ABC',
    messageId: String(n),
    createdAt: n,
  }));
  const questions = () => cloud.to('/api/watch/acks').map(({ body }) => (body as { messages: object[] }).messages);
  expect(await missed.acksFor(awaited)).toBeNull();
  await missed.register(['Q0OWN'], []);
  await missed.catchUp({ force: true });
  // The second entry lacks its fields and is left out of the answer.
  cloud.acks = [{ from: 'Q0OWN', to: 'Q1ABC', id: '24', at: cloud.now() }, { from: 'Q0OWN' }];
  // The direction turns round: whoever the message went to is the source of the answer. Its time
  // is converted to this device's clock.
  expect(await missed.acksFor(awaited)).toEqual([
    { source: 'Q1ABC', addressee: 'Q0OWN', messageId: '24', rejected: false, at: time.now() },
  ]);
  // The newest 20 of 25 are asked about, number 24 first.
  expect(questions()[0]).toHaveLength(20);
  expect(questions()[0]?.[0]).toEqual({ from: 'Q0OWN', to: 'Q1ABC', id: '24', since: 24 });

  cloud.reply('/api/watch/acks', { body: { status: 'ok' } });
  // Questions are 5 seconds apart, and 30 after a failure. So only the second and the fourth wait
  // lead to one, which with the first makes three.
  for (const wait of [4999, 1, 29_999, 1]) {
    await time.advance(wait);
    expect(await missed.acksFor(awaited)).toBeNull();
  }
  expect(questions()).toHaveLength(3);
});

test('a clock that is set neither hurries nor holds up what is asked for', async () => {
  const awaited = [{ id: 'm', from: 'Q0OWN', to: 'Q1ABC', messageId: '1', createdAt: time.now() }];
  await missed.register(['Q0OWN'], []);
  const askEverything = async () => {
    cloud.requests.length = 0;
    await missed.catchUpIfStale(180_000);
    await missed.setListening(true, BEHIND);
    await missed.acksFor(awaited);
    return cloud.requests.map(({ path }) => path);
  };
  await missed.catchUp({ force: true });
  await askEverything();
  // Each of the three has just been asked or told, so all are within their waiting times.
  expect(await askEverything()).toEqual([]);
  // Waiting times are counted by the uptime, which setting the clock doesn't change.
  time.setClock(3_600_000);
  expect(await askEverything()).toEqual([]);
  time.setClock(-7_200_000);
  // Ten minutes of uptime exceed or reach all three waiting times, however far back the clock was
  // set.
  await time.advance(600_000);
  expect(await askEverything()).toEqual([MISSED, '/api/watch/listening', '/api/watch/acks']);
});

test('the history is there once the back-end watches, and switched off the station asks for nothing', async () => {
  hear(1);
  expect(await missed.history()).toBeNull();
  await missed.register(['Q0OWN'], []);
  expect(await missed.history()).toEqual([
    { line: cloud.heard[0]!.line, receivedAt: cloud.heard[0]!.at, acked: false },
  ]);
  await missed.catchUp({ force: true });
  isEnabled = false;
  const before = cloud.requests.length;
  missed.noteHave({ peer: 'Q1ABC', own: 'Q0OWN', text: 'hi', wireId: null });
  // Long enough for a batch to leave, had the message been queued.
  await time.advance(2000);
  await missed.setListening(true, BEHIND);
  expect(await missed.catchUp({ force: true })).toBe(0);
  expect(cloud.requests).toHaveLength(before);
});

test.each([
  [{ callsign: 'q0own-7' }, ['Q0OWN-7', 'Q0OWN-*']],
  [{ callsign: 'N0CALL' }, ['Q0OWN-*']],
  [{ callsign: '' }, ['Q0OWN-*']],
  [{ callsign: 'Q0OWN', missedMessages: false }, []],
])('a station with %o has the calls %o watched', (config, calls) => {
  // Neither N0CALL nor NOCALL-1 turns up among the expected calls: such placeholders aren't
  // watched.
  const extraIdentities = [
    { callsign: 'Q0OWN-*', ack: true },
    { callsign: 'NOCALL-1', ack: true },
  ];
  expect(watchedCalls({ ...DEFAULT_CONFIG, extraIdentities, ...config })).toEqual(calls);
});

test('a station is quiet once all its conversations are muted', () => {
  const thread = (id: string, peer: string, muted: boolean) => ({
    id,
    kind: id.split(':')[0] as 'direct',
    peer,
    muted,
  });
  const threads = [
    thread('direct:Q1ABC', 'Q1ABC', true),
    thread('direct:Q1ABC@Q0OWN-9', 'q1abc', false),
    thread('service:WXBOT', 'wxbot', true),
    thread('net:ab', 'ANSRVR', true),
    thread('net:CD', 'ANSRVR', false),
  ];
  // Q1ABC has one conversation that isn't muted, and that keeps it off the list, whatever the case
  // of its letters. Nets go by their own id, so CD doesn't keep AB off although both have the same
  // peer. WXBOT comes from both sources and is listed once.
  expect(quietList(threads, ['q5bad', 'WXBOT'])).toEqual(['N:AB', 'WXBOT', 'Q5BAD']);
  // The list is cut off at 300 entries.
  expect(
    quietList(
      [],
      Array.from({ length: 301 }, (_, n) => `Q${n}`),
    ),
  ).toHaveLength(300);
});
