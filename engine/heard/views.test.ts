import { expect, test, vi } from 'vitest';
import { type Callsign, parseCallsign } from '../../core';
import { startConnectedStation } from '../../test/start-station';
import { received } from '../../test/test-store';
import { LatestHeard } from './latest-heard';

test('what has not changed stays the same object, and a burst of changes is read once', async () => {
  const station = await startConnectedStation();
  await station.hearOnAir('Q1ABC>APRS:!4903.50N/07201.75W-');
  await station.hearOnAir('Q2ABC>APRS:;LEADER   *092345z4903.50N/07201.75W>');
  await station.hearOnAir('Q3ABC>APRS:!49  .  N/072  .  W-somewhere in here');
  const before = station.window.stations.get();
  expect(before.stations[0]).toMatchObject({ callsign: 'Q3ABC', latitude: 49.5, longitude: -72.5 });

  let readings = 0;
  const end = station.window.stations.subscribe(() => readings++);
  for (let i = 0; i < 10; i++) await station.app.refresh();
  await station.shown();
  expect([readings, station.window.stations.get() === before]).toEqual([0, true]);

  await station.engine.holdings.store!.pins.pin('Q1ABC', station.time.now());
  await station.app.refresh();
  await station.shown();
  await station.hearOnAir('Q2ABC>APRS:;LEADER   _092345z4903.50N/07201.75W>');
  const after = station.window.stations.get();
  expect(after.objects).toEqual([]);
  expect(after.stations.map(({ callsign, pinned }) => [callsign, pinned])).toEqual([
    ['Q3ABC', false],
    ['Q1ABC', true],
  ]);
  expect(after.stations[0]).toBe(before.stations[0]);
  expect(readings).toBeLessThanOrEqual(3);
  end();
});

test('what is new shows although more comes while a slow disk is read', async () => {
  const { app, engine, time, window } = await startConnectedStation();
  const { store } = engine.holdings;
  const read = () => new Promise<readonly never[]>((resolve) => time.setTimeout(() => resolve([]), 1000));
  vi.spyOn(store.blocks, 'list').mockImplementation(read);
  await store.ingest(...received('Q1ABC>APRS:>hello', time.now()));
  for (let n = 0; n < 20; n++) {
    await app.refresh();
    await time.advance(100);
  }
  expect(window.packets.get().packets).toHaveLength(1);
});

test('an emptied packet log counts no packets of the last minutes', async () => {
  const station = await startConnectedStation();
  await station.hearOnAir('Q1ABC>APRS:!4903.50N/07201.75W-');
  await station.time.advance(180_000);
  await station.hearOnAir('Q2ABC>APRS:!4903.50N/07201.75W-');
  expect(station.window.packets.get().packetsLastTenMinutes).toBe(2);
  await station.app.clearPacketLog();
  await station.shown();
  expect(station.window.packets.get().packetsLastTenMinutes).toBe(0);
});

test('who reads from a conversation beside another one hears of a message of any age that has come further or is gone, and of nothing else', async () => {
  const station = await startConnectedStation();
  await station.app.setActiveThread('direct:Q3ABC');
  await station.app.followThreads(['direct:Q1ABC']);
  await station.app.send('Q1ABC', 'first');
  await station.app.send('Q1ABC', 'second');
  const { outbound } = station.engine.holdings.store!;
  const [to, from] = ['Q1ABC', 'Q0OWN'].map((call) => parseCallsign(call)!) as [Callsign, Callsign];
  for (let n = 1; n <= 200; n++) {
    const createdAt = station.time.now() + n;
    await outbound.recordHistoryOutbound({ to, from, text: `later ${n}`, wireId: null, createdAt, ackedAt: null });
  }
  await station.shown();
  const heard: (number | null)[] = [];
  const end = station.window.threads.subscribe(() => heard.push(station.window.threads.get().changedAt));

  await station.hearOnAir('Q3ABC>APRS:!4903.50N/07201.75W-');
  expect(heard).toEqual([]);
  await station.hearOnAir('Q1ABC>APRS::Q0OWN    :ack00');
  expect(heard).toEqual([station.window.threads.get().changedAt]);
  const states = (await station.app.messagesFor('direct:Q1ABC', 0)).map(({ state }) => state);
  expect(states.slice(0, 2)).toEqual(['acked', 'transmitted']);

  const [first] = await station.app.messagesFor('direct:Q1ABC', 0);
  await station.app.deleteMessage(first!.id);
  await station.shown();
  expect(heard).toHaveLength(2);
  end();
});

test('a long list that is read in pieces is the list that is read whole', async () => {
  let seed = 11;
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  interface Row {
    readonly name: string;
    readonly lastHeardAt: number;
    readonly count: number;
  }
  const rows = new Map<string, Row>();
  const newestFirst = (since: number) =>
    [...rows.values()].filter((row) => row.lastHeardAt >= since).sort((a, b) => b.lastHeardAt - a.lastHeardAt);
  const limit = 40;
  let now = 1_000_000;
  const clocks = { now: () => now, uptime: () => now };
  const list = new LatestHeard<Row>({
    clocks,
    limit,
    keyOf: ({ name }) => name,
    read: async (since) => newestFirst(since).slice(0, limit),
  });

  for (let round = 0; round < 300; round++) {
    for (let heard = random(6); heard > 0; heard--) {
      const name = `Q${random(60)}`;
      now += 1 + random(20_000);
      rows.set(name, { name, lastHeardAt: now, count: (rows.get(name)?.count ?? 0) + 1 });
    }
    if (random(20) === 0) {
      rows.delete(`Q${random(60)}`);
      list.forget();
    }
    if (random(40) === 0) now += 900_000;
    const read = await list.read();
    expect(read).toEqual(newestFirst(0).slice(0, limit));
  }
});
