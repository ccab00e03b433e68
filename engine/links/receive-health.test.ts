import { expect, test, vi } from 'vitest';
import { DEFAULT_DIGIPEATER } from '../../config/digipeater-settings';
import { frameToAx25 } from '../../core';
import { Digipeater } from '../../features/digipeater/digipeater';
import { readAppLog } from '../../foundation/logs/app-log';
import { defaultChannel } from '../../links/channels/channel';
import { type DrivenStation, IS_CHANNEL, until } from '../../test/driven-station';
import { DrivenTime } from '../../test/driven-time';
import { frameOf } from '../../test/frame-of';
import { startConnectedStation, startStation } from '../../test/start-station';

const MINUTE = 60_000;
const ONLINE_ONLY = [{ ...defaultChannel('aprs-is', { enabled: true }), id: IS_CHANNEL, name: 'Internet' }];

const start = () => startConnectedStation({ config: { channels: ONLINE_ONLY } });

/** What the log says of the link from now on, without the times. */
function logOfLink(): () => readonly string[] {
  const lines = () => readAppLog().flatMap((line) => / aprs-is Internet: (.*)$/.exec(line)?.[1] ?? []);
  const earlier = lines().length;
  return () => lines().slice(earlier);
}

async function reconnected(station: DrivenStation, logins: number): Promise<void> {
  while (station.internet.logins.length < logins) await station.time.advance(1000);
  await station.connected();
}

test('a time without a server is filed once, whoever notices first that it is over', async () => {
  const station = await start();
  const gaps = () => station.app.listReceptionGaps();
  await station.time.advance(10_000);
  await station.internet.stop();
  await until(() => station.engine.holdings.hub!.get(IS_CHANNEL)!.state !== 'connected');
  const lostAt = station.time.now();
  await station.time.advance(5 * MINUTE);
  expect(await gaps()).toEqual([]);

  await station.internet.start();
  await reconnected(station, 2);
  // A busy server sends long before the station looks for gaps by itself.
  await station.hearOnline('Q1ABC>APRS,TCPIP*,qAC,T2FAKE:>here');
  for (let i = 0; i < 3; i++) station.engine.holdings.modules.receiveHealth.check();
  await station.time.advance(10_000);
  expect(await gaps()).toMatchObject([{ reason: 'offline' }]);
  const [gap] = await gaps();
  expect(Math.abs(gap!.startedAt - lostAt)).toBeLessThan(5001);
  expect(gap!.endedAt - gap!.startedAt).toBeGreaterThan(5 * MINUTE);
});

test('a station that is started again has missed only what came while it was off', async () => {
  const time = new DrivenTime();
  const station = await startConnectedStation({ time });
  // By then, what it writes down every minute is nearly a minute old.
  await time.advance(120_000);
  await station.stop();
  time.sleep(10_000);
  const next = await startStation({ time, database: station.database });
  expect(await next.app.listReceptionGaps()).toEqual([]);
});

test('the log tells once why a server is gone, and when it is back', async () => {
  const said = logOfLink();
  const station = await start();
  const { name } = station.internet.logins[0]!;
  await station.time.advance(3000);
  expect(said()).toEqual([`logged in as ${name} on T2FAKE, verified`]);
  await station.internet.stop();
  await until(() => said().length > 1);
  await station.time.advance(5 * MINUTE);
  await station.internet.start();
  await reconnected(station, 2);
  await station.time.advance(3000);
  const lines = said().slice(1);
  expect(lines[0]).toBe('dropped: no reason given');
  expect(lines[1]).toMatch(/^dropped: .*ECONNREFUSED/);
  expect(lines[2]).toMatch(/^logged in as .*, verified, after [0-9]+ more drops like the last one$/);
  expect(lines).toHaveLength(3);
});

test('a server that says nothing any more is dialled again', async () => {
  const said = logOfLink();
  const station = await start();
  await station.time.advance(2 * MINUTE);
  expect(station.internet.logins).toHaveLength(1);
  await station.time.advance(10_000);
  await until(() => station.internet.logins.length === 2);
  expect(said().filter((line) => line.includes('nothing from the server'))).toEqual([
    'nothing from the server for 2 min, restarting the link',
  ]);
});

test.each([
  ['a host', 'runs'],
  ['a page', 'slows'],
] as const)('%s repeats nothing, and answers no call, that came while it was halted', async (_, workBehind) => {
  const rule = { id: 'wide', enabled: true, priority: 0, fromChannelIds: [], toChannelIds: [], alias: 'WIDE' } as const;
  const rules = [{ ...rule, aliasType: 'widen', maxHops: 2, action: 'repeat', viscousMs: 0 }] as const;
  const station = await startConnectedStation({
    config: { digipeater: { ...DEFAULT_DIGIPEATER, enabled: true, rules } },
    features: { gateways: { igate: null, digipeater: (deps) => new Digipeater(deps), kissServer: null } },
  });
  station.front.workBehind = workBehind;
  await station.time.advance(10_000);
  station.time.sleep(5 * MINUTE);
  const call = Uint8Array.of(...frameToAx25(frameOf('Q1ABC>Q0OWN:')).slice(0, 14), 0x3f);
  station.radio.hear(call);
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1:>was here');
  expect(station.app.packet.calls).toEqual([]);
  await station.time.advance(10_000);
  await station.hearOnAir('Q1ABC>APRS,WIDE1-1:>is here');
  await until(() => station.radio.packets.length > 0);
  expect(station.radio.packets).toEqual(['Q1ABC>APRS,Q0OWN*:>is here']);
});

test('what came while the computer slept is read before its link counts as silent, and a message as unanswered', async () => {
  const station = await start();
  await station.app.send('Q1ABC', 'hello');
  await station.time.advance(10_000);
  station.time.sleep(5 * MINUTE);
  await station.time.advance(0);
  const [, number] = /\{(\w+)/.exec(station.internet.packets[0]!)!;
  await station.hearOnline(`Q1ABC>APRS,TCPIP*,qAC,T2FAKE::Q0OWN    :ack${number}`);
  await station.time.advance(10_000);
  expect(station.internet.packets).toHaveLength(1);
  expect(station.internet.logins).toHaveLength(1);
});

test('after a login the back-end is asked for acknowledgements until it answers, and then no more', async () => {
  const station = await start();
  await station.time.advance(10_000);
  await station.app.send('Q1ABC', 'on my way');
  const acksFor = vi.fn(async (): Promise<readonly object[] | null> => []);
  for (const _ of ['out of reach', 'failed a moment ago']) acksFor.mockResolvedValueOnce(null);
  const others = { catchUp: async () => 0, catchUpIfStale: async () => 0, setListening: async () => {} };
  Object.assign(station.engine.holdings, { missedMessages: { ...others, acksFor } });
  await station.app.reconnect(IS_CHANNEL);
  await station.connected();
  for (let i = 0; i < 5; i++) await station.time.advance(5000);
  expect(acksFor).toHaveBeenCalledTimes(3);
});
