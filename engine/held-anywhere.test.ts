import { afterAll, beforeAll, expect, test } from 'vitest';
import { type AttachedWindow, attachWindow } from '../test/attached-window';
import { type DrivenStation, startDrivenStation, until } from '../test/driven-station';
import { type EngineServices, engineServices } from './engine-services';
import type { WindowEngine } from './use-engine';
import { windowEngine } from './window-engine';

let station: DrivenStation;
let attached: AttachedWindow<EngineServices>;
beforeAll(async () => {
  station = await startDrivenStation();
  attached = await attachWindow((gone) => engineServices(station.engine.holdings, gone));
  await station.connected();
});
afterAll(async () => {
  await attached.close();
  await station.stop();
});

/** What a screen does, with an engine in the same runtime and with one at the other end of a socket. */
test.each<[string, string, () => WindowEngine]>([
  ['directly', 'Q1ABC', () => station.window],
  ['through a window', 'Q2ABC', () => windowEngine(attached.services)],
])('the station is used as a screen does, held %s', async (_, peer, held) => {
  const { engine, threads, packets } = held();
  const app = engine.get();
  const thread = () => threads.get().threads.find(({ id }) => id === `direct:${peer}`);
  expect(engine.get()).toMatchObject({ ready: true, configured: true, identity: { call: 'Q0OWN' } });

  await app.send(peer, 'good evening');
  await station.shown();
  const [sent] = await app.messagesFor(`direct:${peer}`);
  expect(sent).toMatchObject({ text: 'good evening', state: 'transmitted' });
  expect(await app.deliveryDetail(sent!.id)).toMatchObject({
    attempts: 1,
    maxAttempts: engine.get().config.messageRetryAttempts,
  });
  await station.hearOnAir(`${peer}>APRS::Q0OWN    :ack${sent!.wireId}`);
  await station.hearOnAir(`${peer}>APRS::Q0OWN    :and to you{01`);
  await until(() => thread()?.unreadCount === 1);
  expect(thread()).toMatchObject({ lastMessageText: 'and to you' });
  expect((await app.messageById(sent!.id))?.state).toBe('acked');

  await app.markRead(`direct:${peer}`);
  await station.shown();
  await until(() => thread()?.unreadCount === 0);
  await expect(app.send('no callsign', 'x')).rejects.toThrow('unparseable');

  const lines: string[] = [];
  const exported = await app.exportPacketLog((chunk) => void lines.push(chunk), { shouldStop: () => false });
  expect(exported.count).toBe(lines.join('').trim().split('\n').length - 1);
  expect(await app.copiesFor([packets.get().packets[0]!.id])).toEqual(new Map());
  expect(await app.statistics()?.totals()).toMatchObject({ messagesReceived: expect.any(Number) });
  expect(await app.worldCache()?.recentPoints(0, 10)).toEqual([]);
  const backup = await app.exportBackup();
  expect(await app.applyBackup(backup, { mode: 'merge' })).toMatchObject({ messagesInserted: 0, issues: [] });
  await until(() => app.canCarry(peer, 'hello'));

  await app.updateConfig(({ messageRetryAttempts }) => ({ messageRetryAttempts: messageRetryAttempts === 3 ? 6 : 3 }));
  expect(engine.get().send).toBe(app.send);
});
