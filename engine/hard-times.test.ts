import { expect, test, vi } from 'vitest';
import { sqlite } from '../native/sqlite';
import { RoomForNews } from '../storage/room-for-news';
import { attachWindow } from '../test/attached-window';
import { DrivenFront, until } from '../test/driven-station';
import { startConnectedStation } from '../test/start-station';
import { engineServices } from './engine-services';

const MINUTE = 60_000;
const DAY = 86_400_000;

test.each([
  ['back', -DAY],
  ['ahead', DAY],
])('a clock that is set %s by a day holds up neither messages nor packets', async (_, jump) => {
  const station = await startConnectedStation();
  const { radio, time } = station;
  const beacon = 'Q2ABC>APRS:!4903.50N/07201.75W-';
  const question = 'Q1ABC>APRS::Q0OWN    :are you there?{7';
  await station.hearOnAir(beacon);
  await station.hearOnAir(question);
  await station.app.send('Q1ABC', 'on my way');
  const sent = (text: string) => radio.packets.filter((packet) => packet.includes(text)).length;
  await until(() => sent('on my way') === 1 && sent(':ack7') === 1);

  time.setClock(jump);
  await time.advance(10_000);
  await station.hearOnAir(question);
  await until(() => sent(':ack7') === 2);
  await time.advance(MINUTE);
  await until(() => sent('on my way') === 2);
  await station.hearOnAir(beacon);
  await station.hearOnAir('Q2ABC>APRS:!5003.50N/07201.75W-moved');
  const [newest, before] = station.window.packets.get().packets;
  expect([newest, before]).toMatchObject([{ raw: expect.stringMatching(/moved$/) }, { raw: beacon }]);
  const moved = station.window.stations.get().stations.find(({ callsign }) => callsign === 'Q2ABC');
  expect(moved).toMatchObject({ comment: 'moved', lastHeardAt: newest!.receivedAt });
});

test.each([
  { hour: 'the last window was closed', workBehind: 'runs', timersRunEvery: 1000 },
  // Browsers let the timers of a hidden page run once a minute.
  { hour: 'the page is hidden', workBehind: 'slows', timersRunEvery: MINUTE },
] as const)('nobody looks for an hour and the station goes on: $hour', async ({ workBehind, timersRunEvery }) => {
  const front = new DrivenFront();
  front.workBehind = workBehind;
  const config = { messageRetrySeconds: 60, messageRetryAttempts: 3, retryWhenHeard: 'always' } as const;
  const station = await startConnectedStation({ config, surroundings: { front } });
  const { radio, time, app } = station;
  const messaging = station.engine.holdings.messaging!;
  const pass = async (minutes: number) => {
    for (let ms = 0; ms < minutes * MINUTE; ms += timersRunEvery) {
      time.sleep(timersRunEvery);
      await time.advance(0);
      await messaging.settle();
    }
  };
  const window = await attachWindow((gone) => engineServices(station.engine.holdings, gone));
  front.hostSays(true);
  await window.services.engine.send('Q1ABC', 'on my way');
  await window.close();
  front.hostSays(false);

  await pass(20);
  const copies = radio.packets.filter((packet) => packet.includes('on my way'));
  expect(copies).toHaveLength(3);
  await station.hearOnAir('Q2ABC>APRS::Q0OWN    :anybody home?{4');
  await until(() => radio.packets.at(-1)!.endsWith(':ack4'));
  await pass(20);
  await station.hearOnline('Q1ABC>APRS,TCPIP*,qAC,T2FAKE:>back again');
  await until(() => radio.packets.at(-1) === copies[0]);
  await station.hearOnAir(`Q1ABC>APRS::Q0OWN    :ack${copies[0]!.slice(-3, -1)}`);
  await pass(20);
  await station.shown();
  expect(station.window.threads.get()).toMatchObject({ unread: 1, threads: [{ peer: 'Q2ABC' }, { peer: 'Q1ABC' }] });
  expect(await app.messagesFor('direct:Q1ABC')).toMatchObject([{ state: 'acked' }]);
  expect(station.window.packets.get().packets.filter(({ sentByUs }) => !sentByUs)).toHaveLength(3);
  expect(await app.listReceptionGaps()).toEqual([]);
});

test('screens say so while the disk is read-only, but not when the database is locked for a moment', async () => {
  const opened = vi.spyOn(sqlite, 'open');
  const station = await startConnectedStation();
  const file = await opened.mock.results.at(-1)!.value;
  for (const { says, storesNothing } of [
    { says: 'database is locked', storesNothing: false },
    { says: 'disk I/O error', storesNothing: true },
  ]) {
    const writing = vi.spyOn(file, 'run').mockRejectedValue(new Error(says));
    await station.hearOnAir(`Q2ABC>APRS:>${says}`);
    expect(station.app).toMatchObject({ sendError: { text: says }, storesNothing });
    writing.mockRestore();
  }
  await station.time.advance(5000);
  await until(() => !station.app.storesNothing);

  // Each try writes, and whatever can't be read is read again with every packet.
  const tries = vi.spyOn(RoomForNews.prototype, 'tryOut');
  vi.spyOn(file, 'all').mockRejectedValue(new Error('disk I/O error'));
  for (let i = 0; i < 9; i++) await station.hearOnAir(`Q2ABC>APRS:>${i}`);
  expect(tries.mock.calls.length).toBeLessThan(2);
});

test('without any link the station says so, keeps what is to be sent, and sends it when a link is back', async () => {
  const station = await startConnectedStation();
  const { internet, radio, time, app } = station;
  const links = () => station.window.linkStatus.get().transports;
  const isConnected = ({ state }: { readonly state: string }) => state === 'connected';
  await Promise.all([internet.stop(), radio.stop()]);
  await until(() => station.engine.holdings.hub!.canTransmit() === false);
  await time.advance(5 * MINUTE);
  await station.shown();
  for (const link of links()) expect(link).toMatchObject({ error: expect.stringContaining('ECONNREFUSED') });

  await app.send('Q1ABC', 'anybody there?');
  await until(() => station.app.sendError !== null);
  expect(station.app.sendError).toMatchObject({ threadId: 'direct:Q1ABC', blocked: true });
  await app.send('Q2ABC', 'never mind');
  await until(() => station.app.sendError?.threadId === 'direct:Q2ABC');
  await app.stopSending((await app.messagesFor('direct:Q2ABC'))[0]!.id);
  expect(station.app.sendError).toBeNull();
  await time.advance(60 * MINUTE);
  await Promise.all([internet.start(), radio.start()]);
  // On whichever link is back first.
  const sent = () => [...radio.packets, ...internet.packets];
  const isBack = () => sent().length > 0 && station.engine.holdings.hub!.list().every(isConnected);
  for (let seconds = 0; !isBack(); seconds++) {
    expect(seconds).toBeLessThan(120);
    await time.advance(1000);
  }
  await station.shown();
  expect(sent()[0]).toContain(':anybody there?');
  expect(station.app.sendError).toBeNull();
  for (const link of links()) expect(link).toMatchObject({ state: 'connected', error: null });
});

test('where a network takes the connection in the place of the server, nothing is sent into it', async () => {
  const station = await startConnectedStation({ config: { messageRoute: 'internet-first' } });
  const { internet, radio, time, app } = station;
  const { connections } = internet;
  internet.silent = true;
  internet.dropClients();
  await until(() => !station.engine.holdings.hub!.hasInternetPath());
  await time.advance(2000);
  await until(() => internet.connections > connections);
  await station.shown();
  expect(station.window.linkStatus.get().transports).toMatchObject([{ state: 'connected' }, { state: 'connected' }]);
  await app.send('Q1ABC', 'by radio');
  await until(() => radio.packets.at(-1)?.includes(':by radio') === true);

  await radio.stop();
  await until(() => !station.engine.holdings.hub!.canTransmit());
  await app.send('Q2ABC', 'from the hotel');
  await until(() => station.app.sendError !== null);
  expect(station.app.sendError?.text).toContain('Internet is waiting for its server to answer');
  internet.silent = false;
  for (let minutes = 0; !internet.packets.at(-1)?.includes(':from the hotel'); minutes++) {
    expect(minutes).toBeLessThan(4);
    await time.advance(MINUTE);
  }
  expect(station.app.sendError).toBeNull();
});
