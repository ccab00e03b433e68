/*
 * Runs a RecordSyncer against a scripted round function and a clock moved by hand, then checks the
 * list of conversations read here and the transport that sends it. The syncer tests script answer,
 * call syncNow or sendSoon, and look at the options collected in rounds and the news collected in
 * told. beforeEach builds these afresh, but the read conversations live in their own module, so
 * the tests that note some clear them first. The last test sends requests to a fake back-end.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { SyncChoices } from '../../../engine/features/cloud';
import { MINUTE_MS } from '../../../foundation/time/durations';
import type { RecordRoundOptions, SyncRoundResult } from '../../../storage/sync/record-sync';
import { FakeBackEnd } from '../../../test/fake-back-end';
import { noteReadHere, readHere, readHereSent, resetReadHere } from './read-here';
import { createRecordTransport, RecordSyncer } from './record-sync';

const OK: SyncRoundResult = { status: 'ok', applied: false, more: false };

/**
 * One clock serves as time of day and as uptime, so moving it ages the waits and shifts
 * historySince together.
 */
let now: number;
let rounds: RecordRoundOptions[];
let answer: () => Promise<SyncRoundResult>;
let choices: SyncChoices;
let told: string[];
let syncer: RecordSyncer;

beforeEach(() => {
  [now, rounds, choices, told] = [Date.UTC(2026, 0, 1), [], {}, []];
  answer = async () => OK;
  const tells = (name: string) => (news: unknown) => void told.push(`${name} ${JSON.stringify(news)}`);
  syncer = new RecordSyncer({
    // The options are kept before the answer is awaited, so a round that fails counts too.
    round: (options) => {
      rounds.push(options);
      return answer();
    },
    choices: async () => choices,
    historyDays: async () => 30,
    timing: { now: () => now, uptime: () => now },
    onApplied: tells('applied'),
    onHeardElsewhere: tells('heard'),
    onStats: tells('stats'),
    onReadElsewhere: tells('read'),
    onRelayed: tells('relayed'),
    onSynced: tells('synced'),
  });
});

const kinds = () => rounds.map(({ pull }) => (pull ? 'full' : 'send'));

test('what is asked for during a run follows in the same run, unless that one fails', async () => {
  const run = syncer.syncNow();
  // The run is already under way, so these three calls leave one follow-up, and the later sendSoon
  // doesn't turn the wanted full run back into a send.
  syncer.sendSoon();
  void syncer.syncNow();
  syncer.sendSoon();
  expect(await run).toBe('ok');
  expect(kinds()).toEqual(['full', 'full']);

  answer = async () => {
    throw new Error('disk full');
  };
  const failing = syncer.syncNow();
  syncer.sendSoon();
  expect(await failing).toBe('error');
  expect(kinds()).toEqual(['full', 'full', 'full']);

  // 30,000 ms after the failure sendSoon still does nothing; at exactly 60,000 ms it runs.
  now += MINUTE_MS / 2;
  syncer.sendSoon();
  expect(rounds).toHaveLength(3);
  now += MINUTE_MS / 2;
  answer = async () => OK;
  // The other devices may have deleted something meanwhile.
  syncer.sendSoon();
  await syncer.syncNow();
  expect(kinds().slice(3)).toEqual(['full', 'full']);
});

test('a run ends after five rounds, of which only the first says what this device receives', async () => {
  choices = { messages: { send: true, receive: false }, pins: { send: false, receive: true } };
  answer = async () => ({ ...OK, more: true });
  expect(await syncer.syncNow()).toBe('ok');
  expect(rounds).toHaveLength(5);
  expect(told).toEqual(['synced {"messages":false}']);
  const { sends, receives, historySince } = rounds[0]!;
  expect([sends('threads'), receives('threads'), sends('pins'), receives('pins'), sends('stats')]).toEqual([
    true,
    false,
    false,
    true,
    true,
  ]);
  // 30 days of 86,400,000 ms.
  expect(historySince).toBe(now - 2_592_000_000);
});

test('counts go out every five minutes at most', async () => {
  const mayPushCounts = [];
  // The counts go out at 0, are left out at 200,000 ms, and are due again at 310,000 ms.
  for (const wait of [0, 200_000, 110_000]) {
    now += wait;
    await syncer.syncNow();
    mayPushCounts.push(rounds.at(-1)!.pushOnly === undefined);
  }
  expect(mayPushCounts).toEqual([true, false, true]);
  expect(rounds[1]!.pushOnly).toEqual(['threads', 'messages', 'pins', 'blocks']);
});

test('news of a round is told even when it ended badly, relays before the messages that replace them', async () => {
  answer = async () => ({
    status: 'signed-out',
    applied: true,
    more: true,
    arrived: ['in:1'],
    relayed: [{ request: 'a', sentAs: 'b' }],
    readElsewhere: ['direct:Q1ABC'],
    statsPieces: 2,
  });
  // The status ends the run right after the news is told: no "synced" follows, and no second round
  // in spite of more.
  expect(await syncer.syncNow()).toBe('signed-out');
  expect(told).toEqual([
    'relayed [{"request":"a","sentAs":"b"}]',
    'applied ["in:1"]',
    'read ["direct:Q1ABC"]',
    'stats 2',
  ]);
});

test('the newest 20 conversations read here within a minute are remembered, and none of the app’s own mail', () => {
  resetReadHere();
  noteReadHere('old', now - 61_000);
  for (let n = 1; n <= 25; n++) noteReadHere(`direct:${n}`, now);
  // Noting direct:10 again moves it to the end, so the order is 1 to 9, 11 to 25, 10. The last 20
  // of these 25 begin at direct:6.
  for (const threadId of ['app:support', '', 'direct:10']) noteReadHere(threadId, now);
  const read = readHere(now);
  expect([read.length, read[0], read.at(-1)]).toEqual([20, 'direct:6', 'direct:10']);
  readHereSent(read);
  expect(readHere(now)).toHaveLength(5);
});

const backEnd = new FakeBackEnd();
beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());

test('what was read here goes out with the next messages', async () => {
  resetReadHere();
  noteReadHere('direct:Q1ABC');
  const transport = createRecordTransport({
    baseUrl: backEnd.url,
    auth: async () => ({ authorization: 'Bearer x' }),
    read: readHere,
    onReadSent: readHereSent,
  });
  const stored = { body: { status: 'ok', stored: [] } };
  const sent = () => backEnd.requests.at(-1)!.body;
  backEnd.reply('/api/sync/threads', stored);
  // Only messages carry the list, so this push leaves it out and the conversation stays noted.
  await transport.push('threads', []);
  expect(sent()).toEqual({ items: [] });
  // The first attempt fails, so the list goes again.
  for (const reply of [{ status: 500 }, stored]) {
    backEnd.reply('/api/sync/messages', reply);
    await transport.push('messages', []);
    expect(sent()).toEqual({ items: [], read: ['direct:Q1ABC'] });
  }
  // The ok before emptied the list, and an empty list adds no read key.
  await transport.push('messages', []);
  expect(sent()).toEqual({ items: [] });
});
