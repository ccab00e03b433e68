/*
 * Lets several stores exchange records through one RecordServer and checks what each of them holds
 * afterwards. Before each test there is a new server with the two stores home and car; a test that
 * needs more devices opens and closes them itself. Most of the work runs through settle, which
 * gives the stores rounds in turn until nothing more is pushed and fails when that doesn't come to
 * an end. Where the result or the middle of a round matters, a test calls round directly, hooks
 * into server.onPush or brings its own transport. Times are offsets from NOW, handed to the stores
 * and to the rounds.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { RecordServer } from '../../test/record-server';
import { openTestStore, received } from '../../test/test-store';
import { seededRandom } from '../../test/traffic';
import type { AprsStore } from '../aprs-store';
import type { SyncRecord } from './record-ledger';
import type { RecordRoundOptions, RecordTransport } from './record-sync';

/**
 * Months count from 0 in Date.UTC, so 3 is April. The value falls on a whole second, which the
 * random test relies on when it derives message numbers from the time.
 */
const NOW = Date.UTC(2031, 3, 9, 12);

let server: RecordServer;
let home: AprsStore;
let car: AprsStore;
beforeEach(async () => {
  server = new RecordServer();
  home = await openTestStore();
  car = await openTestStore();
});
afterEach(async () => {
  await home.close();
  await car.close();
});

test('a message that both devices heard is one message on each, and goes from both when one deletes it', async () => {
  for (const store of [home, car]) {
    // The copies are 4 seconds apart, so equal times can't be what makes them one message.
    await store.ingest(...received('Q0ABC-7>APRS::Q0OWN    :Meet at noon{01', store === home ? NOW : NOW + 4000));
  }
  await settle([home, car], NOW);
  const [message] = await home.messages.listMessages('direct:Q0ABC-7');
  await home.threads.markThreadRead('direct:Q0ABC-7', NOW + 5000);
  await settle([home, car], NOW + 5000);
  // The car's own read time was null, so it takes the one from home, and the thread's unread
  // counter has to follow.
  expect(await car.messages.listMessages('direct:Q0ABC-7')).toMatchObject([{ wireId: '01', readAt: NOW + 5000 }]);
  expect((await car.threads.getThread('direct:Q0ABC-7'))?.unreadCount).toBe(0);

  await home.threads.deleteThread(message!.threadId);
  await settle([home, car], NOW + 10_000);
  expect(await car.threads.listThreads()).toEqual([]);
  expect(await home.threads.listThreads()).toEqual([]);
});

test.each(['before', 'while'])(
  'a message goes from both also when the other one has news of it %s it is told',
  async (when) => {
    await home.ingest(...received('Q0ABC-7>APRS::Q0OWN    :Meet at noon{01', NOW));
    await settle([home, car], NOW);
    await home.threads.deleteThread('direct:Q0ABC-7');
    const readInTheCar = async () => {
      // The hook goes first, because the car's round below pushes to the same server and would
      // otherwise set it off again.
      server.onPush = undefined;
      await car.threads.markThreadRead('direct:Q0ABC-7', NOW + 5000);
      // The car tells of its reading at NOW + 9000, while home sends the deletion in a round at
      // NOW + 8000. Going by the clocks alone, the reading would win and the message would live on
      // in the car, so home has to keep its deletion waiting and send it once more.
      await settle([car], NOW + 9000);
    };
    if (when === 'before') await readInTheCar();
    else server.onPush = readInTheCar;
    await settle([home, car], NOW + 8000);
    expect(await car.messages.listMessages('direct:Q0ABC-7')).toEqual([]);
  },
);

test('what was said twice in a connected session reaches the other device twice', async () => {
  const [station, own] = [
    { call: 'Q0ABC', ssid: 0 },
    { call: 'Q0OWN', ssid: 0 },
  ];
  for (const [index, text] of ['ok', 'ready?', 'ok'].entries()) {
    // The lines come at NOW, NOW + 9000 and NOW + 18000. Both "ok" lines have the same station and
    // text, so a match that looked at these alone would fold the third line into the first.
    await home.packetSessions.recordPacketInbound({ id: `line:${index}`, station, own, text, at: NOW + index * 9000 });
  }
  await settle([home, car], NOW);
  const lines = await car.messages.listMessages('packet:Q0ABC');
  expect(lines.map(({ text }) => text)).toEqual(['ok', 'ready?', 'ok']);
});

test('what a service answered to two questions stands twice on both devices, and one of the two can be deleted', async () => {
  const thread = 'service:APSPOT';
  const [from, to] = [
    { call: 'Q0OWN', ssid: 0 },
    { call: 'APSPOT', ssid: 0 },
  ];
  for (const at of [NOW, NOW + 60_000]) {
    await home.outbound.recordOutbound({ id: `out:home:${at}`, from, to, text: `${at}`, wireId: null, createdAt: at });
    // The car hears the answers, and learns of the questions only later.
    for (const store of [home, car]) {
      // Both answers have the same text and no number; only their times, NOW + 5000 and NOW +
      // 65000, tell them apart. Each device stores them from its own receiver, so the sync has to
      // pair two copies with two.
      const [packet, meta] = received('APSPOT>APRS::Q0OWN    :spotted, 73', at + 5000);
      await store.ingestAll([{ packet, meta, live: true }]);
    }
  }
  await settle([home, car], NOW + 70_000);
  const answersOn = async (store: AprsStore) =>
    (await store.messages.listMessages(thread)).filter(({ direction }) => direction === 'in');
  expect(await answersOn(home)).toHaveLength(2);
  expect(await answersOn(car)).toHaveLength(2);

  // The earlier answer goes, and the one from NOW + 65000 has to be left on both devices. Had the
  // sync paired the copies crosswise, the car would lose the wrong one.
  await home.messages.deleteMessage((await answersOn(home))[0]!.id);
  await settle([home, car], NOW + 80_000);
  expect(await answersOn(home)).toMatchObject([{ createdAt: NOW + 65_000 }]);
  expect(await answersOn(car)).toMatchObject([{ createdAt: NOW + 65_000 }]);
});

test('a message that was sent stands once where a merged backup had brought it to the other device before', async () => {
  const [from, to] = [
    { call: 'Q0OWN', ssid: 0 },
    { call: 'Q0ABC', ssid: 7 },
  ];
  await home.outbound.recordOutbound({ id: 'out:home:1', from, to, text: 'On my way', wireId: '1', createdAt: NOW });
  await car.importBackup(await home.exportBackup({ now: NOW }), { mode: 'merge', now: NOW });
  // The acknowledgement comes after the export, so the car's copy from the backup lacks it. Only
  // the sync can bring it there, and it has to land on that copy and not beside it.
  await home.outbound.updateDelivery('out:home:1', { state: 'acked', at: NOW });
  await settle([home, car], NOW);
  for (const { messages } of [home, car]) {
    expect(await messages.listMessages('direct:Q0ABC-7')).toMatchObject([{ text: 'On my way', state: 'acked' }]);
  }
});

test('no empty conversation stays behind when two devices group the SSIDs of a station that both have heard', async () => {
  await home.ingest(...received('Q0ABC-7>APRS::Q0OWN    :to home{1', NOW));
  await car.ingest(...received('Q0ABC-7>APRS::Q0OWN    :to the car{2', NOW + 1000));
  await settle([home, car], NOW + 2000);
  for (const { filing, repairs } of [home, car]) {
    filing.setGroupPeerSsids(true);
    // Each device moves its messages to direct:Q0ABC before it hears that the other did the same,
    // so the records of the move cross. Neither may bring direct:Q0ABC-7 back or leave it standing
    // empty.
    await repairs.refileDirectThreads();
  }
  await settle([home, car], NOW + 60_000);
  for (const { threads, messages } of [home, car]) {
    expect((await threads.listThreads()).map(({ id }) => id)).toEqual(['direct:Q0ABC']);
    expect(await messages.listMessages('direct:Q0ABC')).toHaveLength(2);
  }
});

test('what was said to everybody stands once on devices that have callsigns of their own', async () => {
  const phone = await openTestStore('Q0OWN-7');
  const heard = ['BLN1     :storm', 'ALL      :anybody there?', 'ALL      :numbered{1'];
  for (const store of [home, phone]) {
    store.setMessageGroups(['ALL'], [{ name: 'ALL', receiveVia: [] }]);
    for (const text of heard) await store.ingest(...received(`Q0ABC>APRS::${text}`, NOW));
  }
  // The two copies differ in addressee and in number, 2 and 3, and still have to become one line
  // in net:HAM.
  await home.ingest(...received('Q0ABC>APRS::Q0OWN    :N:HAM good evening{2', NOW));
  await phone.ingest(...received('Q0ABC>APRS::Q0OWN-7  :N:HAM good evening{3', NOW));
  await settle([home, phone], NOW);
  for (const { messages } of [home, phone]) {
    const rooms = ['bulletin:general', 'group:ALL', 'net:HAM'];
    const said = await Promise.all(rooms.map((room) => messages.listMessages(room)));
    expect(said.map((lines) => lines.map(({ text }) => text))).toEqual([
      ['storm'],
      ['anybody there?', 'numbered'],
      ['good evening'],
    ]);
  }
  // Bulletins are repeated for days, and whoever was out of range hears the next copy.
  await home.ingest(...received('Q0ABC>APRS::BLN2     :flood', NOW + 1000));
  await settle([home, phone], NOW + 2000);
  await home.threads.deleteThread('bulletin:general');
  await settle([home, phone], NOW + 3000);
  // The phone has the first copy only from the sync, and lost it again through the deletion at
  // home. This repeat comes just under 30 minutes after that first copy, and the phone has to know
  // it as deleted, or the conversation would open again.
  await phone.ingest(...received('Q0ABC>APRS::BLN2     :flood', NOW + 1_800_000));
  expect(await phone.threads.getThread('bulletin:general')).toBeUndefined();
  await phone.close();
});

test('what one device says in a group is heard by the other, and stands once on each', async () => {
  const phone = await openTestStore('Q0OWN-7');
  for (const store of [home, phone]) store.setMessageGroups(['ALL'], [{ name: 'ALL', receiveVia: [] }]);
  // The first pass lets home begin the exchange and the second the phone, since the outcome
  // mustn't depend on whose record is there first. The passes lie ten minutes apart, so that the
  // second "hello" counts as a message of its own.
  for (const [minute, pushedFirst] of [home, phone].entries()) {
    const at = NOW + minute * 600_000;
    const [to, from] = [
      { call: 'ALL', ssid: 0 },
      { call: 'Q0OWN', ssid: 7 },
    ];
    await phone.outbound.recordOutbound({
      id: `out:${phone.installId}:${at}:1`,
      to,
      from,
      text: 'hello',
      wireId: null,
      createdAt: at,
    });
    await home.ingest(...received('Q0OWN-7>APRS::ALL      :hello', at + 1000));
    await settle(pushedFirst === home ? [home, phone] : [phone, home], at + 2000);
  }
  const directions = async ({ messages }: AprsStore) =>
    (await messages.listMessages('group:ALL')).map(({ direction }) => direction);
  expect(await directions(home)).toEqual(['in', 'in']);
  expect(await directions(phone)).toEqual(['out', 'out']);
  // Nothing here marks the thread as read. The read time has to come with the phone's record of
  // what it said itself, which home takes over for the copy it received.
  expect((await home.threads.getThread('group:ALL'))!.unreadCount).toBe(0);
  await phone.close();
});

test('two messages with the same number reach the other device as two', async () => {
  for (const [minute, text] of ['On my way', 'Stuck in the mud'].entries()) {
    const heard = received(`Q0ABC-7>APRS::Q0OWN    :${text}{1`, NOW + minute * 60_000);
    await home.ingest(...heard);
    // The car hears only the second message, so it holds one message with the number 1 when both
    // of home's records arrive. A match by number alone would take "On my way" for that one, and
    // its text would be missing in the car.
    if (minute === 1) await car.ingest(...heard);
  }
  await settle([home, car], NOW + 120_000);
  for (const { messages } of [home, car]) {
    const texts = (await messages.listMessages('direct:Q0ABC-7')).map(({ text }) => text);
    expect(texts.sort()).toEqual(['On my way', 'Stuck in the mud']);
  }
});

test('a message written in the car goes out through the station at home, and its fate comes back', async () => {
  const draft = { to: { call: 'Q0ABC', ssid: 7 }, from: { call: 'Q0OWN', ssid: 0 }, text: 'On my way', createdAt: NOW };
  const request = `out:${car.installId}:${NOW}:relay`;
  // The request has no wire id, as the station that sends the message gives it one. Home later
  // stores its own message with the number 12, which replaces the request.
  await car.outbound.recordOutbound({ ...draft, id: request, wireId: null, relay: true });
  await settle([car, home], NOW);
  expect(await home.outbound.listRelays()).toMatchObject([{ id: request, text: 'On my way' }]);

  const sent = `out:${home.installId}:${NOW}:12`;
  await home.outbound.recordOutbound({ ...draft, id: sent, wireId: '12', createdAt: NOW + 1000, replaces: request });
  await home.outbound.updateDelivery(sent, { state: 'transmitted', at: NOW + 2000, transmittedVia: 'rf' });
  // The rounds are called one by one from here, because settle drops their results and the test
  // needs the news that a certain round brought.
  await home.sync.round(server, options(NOW + 2000));
  const { relayed } = await car.sync.round(server, options(NOW + 3000));
  expect(relayed).toEqual([{ request, sentAs: sent }]);
  expect(await car.messages.listMessages('direct:Q0ABC-7')).toMatchObject([{ id: sent, state: 'transmitted' }]);

  const ack = { state: 'acked', at: NOW + 4000, via: 'rf' } as const;
  await car.outbound.recordWitnessed(sent, { resolved: ack });
  await car.sync.round(server, options(NOW + 4000));
  const { heardElsewhere } = await home.sync.round(server, options(NOW + 5000));
  // The evidence holds only the part that is new to home. No digipeater was reported, so there is
  // no such member beside the acknowledgement.
  expect(heardElsewhere).toEqual([{ id: sent, evidence: { resolved: ack } }]);
  expect(await home.messages.getMessage(sent)).toMatchObject({ state: 'acked', resolvedAt: NOW + 4000 });
  await settle([car, home], NOW + 6000);

  // As after an older backup of the other device was restored on this one.
  await car.db.execute('UPDATE messages SET origin = NULL, attempts = 9');
  // Both devices now hold the message as their own, but with different attempts. Only the one
  // whose install id stands in the record's key may answer with what it knows better. Without that
  // rule each would keep correcting the other, and settle would throw.
  await settle([car, home], NOW + 7000);
});

test('what changes while it is being sent is sent again', async () => {
  await home.blocks.block('Q0BAD', NOW, 'first');
  server.onPush = () => home.blocks.block('Q0BAD', NOW, 'second');
  await home.sync.round(server, options(NOW));
  server.onPush = undefined;
  // The second note was written while the first was on its way, so one change must still wait. If
  // the end of the round cleared it along with what was sent, the car would stay at "first".
  expect(await home.sync.pendingCount()).toBe(1);
  await settle([home, car], NOW + 1000);
  expect(await car.blocks.list()).toEqual([{ callsign: 'Q0BAD', note: 'second', createdAt: NOW }]);
});

test('what a slow line can’t carry in one piece arrives in several', async () => {
  for (let n = 0; n < 150; n++) {
    await home.ingest(...received(`Q0ABC-7>APRS::Q0OWN    :Message ${n}`, NOW + n * 600_000));
  }
  const slowLine: RecordTransport = {
    pull: (...asked) => server.pull(...asked),
    push: async (collection, records) =>
      JSON.stringify(records).length > 50_000 ? { status: 'error' } : server.push(collection, records),
  };
  const statuses = [];
  // The transport refuses a push of more than 50,000 characters. The first round has to fail,
  // which shows that the 150 messages do exceed the limit, and later rounds can only get through
  // with fewer records at a time.
  for (let round = 0; round < 5; round++) statuses.push((await home.sync.round(slowLine, options(NOW))).status);
  expect([statuses.at(0), statuses.at(-1), await home.sync.pendingCount()]).toEqual(['error', 'ok', 0]);
});

test('coverage and statistics stay apart by device, and leave with their account', async () => {
  for (const store of [home, car]) {
    for (let packet = 0; packet < (store === home ? 2 : 3); packet++) {
      await store.ingest(...received(`Q0ABC-9>APRS,Q0DIG*:!4903.50N/00831.25E>${packet}`, NOW + packet));
    }
    store.statistics.touch('heard', 'Q0ABC-9', NOW, { meters: store === home ? 1234.5 : 99 });
    store.statistics.note('txRf', 2, NOW);
    await store.statistics.flush();
  }
  await settle([home, car], NOW);
  // Home counted 2 hits in the cell and the car 3. The list shows 3 and not 5, as both may have
  // heard the same packets, whereas the transmissions below are added up: 2 and 2 make 4.
  expect(await home.coverage.list()).toMatchObject([{ hits: 3, cells: 1 }]);
  expect(await car.statistics.farthest('heard', { scope: 'all' })).toEqual({ call: 'Q0ABC-9', meters: 1234.5 });
  expect((await car.statistics.totals({ scope: 'all' })).txRf).toBe(4);

  server.account = 'account-2';
  // Under another account, what came from the car has to go, and home is back at its own 2 hits.
  // The round reports more, so a further one is due at once.
  expect(await home.sync.round(server, options(NOW + 1000))).toMatchObject({ status: 'ok', more: true });
  expect(await home.coverage.list()).toMatchObject([{ hits: 2 }]);
  expect(await home.statistics.hasOtherDevices()).toBe(false);
});

test('of a tile from outside only the sound cells are taken, and the old ones go', async () => {
  const cell = [98100, 17000, 0, 'wide1-1', 2, 0, 98.1, 17, NOW, NOW];
  const tile = (version: number, cells: readonly unknown[]): SyncRecord => ({
    key: 'other/1390/1885',
    version,
    deleted: false,
    value: JSON.stringify(cells),
  });
  await server.push('coverage', [tile(1, [cell, [98101, ...cell.slice(1)]])]);
  await home.sync.round(server, options(NOW));
  expect(await home.coverage.list()).toHaveLength(2);

  const outside = [98000 - 1, ...cell.slice(1)];
  const noHits = [...cell.slice(0, 4), 0, ...cell.slice(5)];
  // Of the five entries only cell is sound: the others lie outside the tile, have no hits, lack
  // the first member or aren't a list. The neighbour from version 1 is no longer in the tile and
  // goes as well. The cell is found under WIDE1-1 although the tile spells it in lower case.
  await server.push('coverage', [tile(2, [outside, noHits, cell.slice(1), cell, 'cell'])]);
  await home.sync.round(server, options(NOW));
  expect(await home.coverage.list({ digi: 'WIDE1-1' })).toMatchObject([{ hits: 2, cells: 1 }]);
});

test.each([
  { deletions: false, outcome: 'hold the same and fall silent' },
  { deletions: true, outcome: 'fall silent' },
])('three devices in use $outcome (deletions: $deletions)', async ({ deletions }) => {
  for (let seed = 0; seed < 3; seed++) {
    // The seed fixes the choices, so a run that fails can be repeated with the same steps.
    const random = seededRandom(seed);
    const stores = [await openTestStore(), await openTestStore(), await openTestStore()];
    server = new RecordServer();
    let at = NOW;
    for (let step = 0; step < 100; step++) {
      at += 1000;
      const store = stores[Math.floor(random() * stores.length)]!;
      // About one step in five is a sync round, so changes pile up on several devices and meet on
      // the server out of step.
      if (random() < 0.2) await store.sync.round(server, options(at));
      else await doSomething(stores, store, random, at, deletions);
    }
    await settle(stores, at);
    const [first, ...others] = await Promise.all(stores.map(sharedContent));
    // With deletions the contents aren't compared; the test then only asks that settle comes to an
    // end.
    if (!deletions) for (const other of others) expect(other).toEqual(first);
    for (const store of stores) await store.close();
  }
});

/** One thing that a user does, or that the receivers hear. */
async function doSomething(
  stores: readonly AprsStore[],
  store: AprsStore,
  random: () => number,
  at: number,
  deletions: boolean,
): Promise<void> {
  // For an empty list this gives undefined in spite of its type. That happens below while a store
  // has no messages yet, which is why the actions check message first.
  const one = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const call = `Q0A${Math.floor(random() * 4)}`;
  const { threads, messages, outbound } = store;
  const listed = await threads.listThreads();
  const message = one((await Promise.all(listed.map(({ id }) => messages.listMessages(id)))).flat());
  const actions: (() => Promise<unknown> | undefined)[] = [
    async () => {
      // Several receivers may hear the same message, a little apart.
      const line = `${call}-7>APRS::Q0OWN    :hello ${at}${random() < 0.5 ? '' : `{${(at / 1000) % 1000}`}`;
      // Half of the messages carry a number, the seconds modulo 1000. The time is part of the
      // text, so no two steps say the same thing, even when a number comes round again.
      for (const hearer of stores) {
        if (random() < 0.6) await hearer.ingest(...received(line, at + Math.floor(random() * 900)));
      }
    },
    () => {
      // The position format has a fixed width, so minutes below 10 need their leading zero.
      const minute = String(Math.floor(random() * 60)).padStart(2, '0');
      return store.ingest(...received(`${call}>APRS,Q0DIG*:!49${minute}.50N/00831.25E>`, at));
    },
    () => {
      const id = `out:${store.installId}:${at}:1`;
      const from = { call: 'Q0OWN', ssid: 0 };
      return outbound.recordOutbound({ id, to: { call, ssid: 7 }, from, text: 'yes', wireId: '1', createdAt: at });
    },
    () => {
      const state = one(['transmitted', 'digipeated', 'acked', 'failed'] as const);
      const isOwn = message?.direction === 'out' && message.origin === null;
      return isOwn ? outbound.updateDelivery(message.id, { state, at, attempts: 2, transmittedVia: 'rf' }) : undefined;
    },
    () => message && threads.markThreadRead(message.threadId, at),
    () => message && threads.setThreadMuted(message.threadId, random() < 0.5),
    () => message && threads.setThreadDisplayName(message.threadId, `Name ${at % 10}`),
    () => store.pins.pin(call, at),
    () => store.blocks.block(call, at, `note ${at % 10}`),
    async () => {
      store.statistics.touch('heard', call, at);
      await store.statistics.flush();
    },
    ...(deletions
      ? [
          () => message && messages.deleteMessage(message.id),
          () => message && threads.deleteThread(message.threadId),
          () => store.pins.unpin(call),
          () => store.blocks.unblock(call),
        ]
      : []),
  ];
  await one(actions)();
}

/** What the devices of one account have in common. */
async function sharedContent({ threads, messages, pins, blocks, coverage, statistics }: AprsStore) {
  const listed = await threads.listThreads();
  const all = (await Promise.all(listed.map(({ id }) => messages.listMessages(id)))).flat();
  // Message ids are left out, because a message that several devices heard keeps the id that each
  // first stored it under. The joined lines are sorted, so the order within a device doesn't count
  // either.
  return {
    threads: listed
      .map(({ id, displayName, muted, unreadCount }) => [id, displayName, muted, unreadCount].join())
      .sort(),
    messages: all
      .map(({ threadId, text, wireId, state, readAt }) => [threadId, text, wireId, state, readAt].join())
      .sort(),
    pins: (await pins.list()).map(({ callsign, createdAt }) => `${callsign} ${createdAt}`).sort(),
    blocks: (await blocks.list()).map(({ callsign, note }) => `${callsign} ${note}`).sort(),
    coverage: (await coverage.list()).map(({ latitude, hits }) => `${latitude} ${hits}`).sort(),
    heard: await statistics.roster('heard', { scope: 'all' }),
  };
}

/** Lets the devices take turns until none of them has anything to send. */
async function settle(stores: readonly AprsStore[], now: number): Promise<void> {
  for (let turn = 0; turn < 6; turn++) {
    // The count is compared over a whole turn: one silent device isn't enough, since another may
    // still answer what it has just pulled. The last turn is therefore one in which nobody pushed.
    const { pushed } = server;
    for (const store of stores) {
      // The loop has no body; it repeats the round for as long as the store reports more to do.
      while ((await store.sync.round(server, options(now + turn))).more);
    }
    if (server.pushed === pushed) return;
  }
  throw new Error('the devices push the same records back and forth');
}

function options(now: number): RecordRoundOptions {
  return { sends: () => true, receives: () => true, historySince: null, now };
}
