import { expect, onTestFinished, test } from 'vitest';
import { CONFIG_KEY } from '../../config/app-config';
import { saveConfig } from '../../config/load-config';
import { DEFAULT_MESSAGE_GROUPS } from '../../config/message-settings';
import type { BeaconProfile } from '../../features/beacon/beacon-profile';
import { type FeatureFlags, FLAG_DEFAULTS, followStationFlags, ownFlags } from '../../foundation/remote/feature-flags';
import { Published } from '../../foundation/state/published';
import type { Message } from '../../storage';
import { type DrivenStation, RADIO_CHANNEL, until } from '../../test/driven-station';
import { startConnectedStation } from '../../test/start-station';
import type { StationLease } from '../features/cloud';
import { type ConversationAction, NO_NOTIFICATIONS } from '../notifications/api';

const newest = async (station: DrivenStation, threadId: string): Promise<Message | undefined> =>
  (await station.app.messagesFor(threadId)).at(-1);

test('each way of sending numbers, addresses and routes its messages as the air expects it', async () => {
  const station = await startConnectedStation({ config: { longMessageStations: { Q1ABC: 'on' } } });
  const sends: readonly [() => Promise<void>, string, Partial<Message>][] = [
    [() => station.app.send('Q1ABC', 'x'.repeat(68)), 'direct:Q1ABC', { text: 'x'.repeat(68), partTotal: null }],
    [() => station.app.send('Q2ABC', 'y'.repeat(68)), 'direct:Q2ABC', { partTotal: 2 }],
    [() => station.app.send('CQ', 'anybody there?', { requestAck: true }), 'group:CQ', { wireId: null }],
    [() => station.app.send('CQ-1', 'hello'), 'direct:CQ', { wireId: expect.any(String) }],
    [() => station.app.sendBulletin('wx-1', 'storm'), 'bulletin:WX1', { peer: 'BLN1WX1' }],
    [() => station.app.sendBulletin('WX1', 'more storm'), 'bulletin:WX1', { peer: 'BLN2WX1' }],
    [() => station.app.joinNet('hotg'), 'service:ANSRVR', { text: 'J HOTG' }],
  ];
  expect(DEFAULT_MESSAGE_GROUPS.map(({ name }) => name)).toContain('CQ');
  for (const [send, thread, message] of sends) {
    await send();
    expect(await newest(station, thread)).toMatchObject(message);
  }
  await expect(station.app.send('Q1ABC', ' ')).rejects.toThrow('cannot send an empty message');
});

test('a check-in of a net that counts radio alone stays on the radio, however often it is sent', async () => {
  const station = await startConnectedStation();
  await station.app.send('Q1NET', 'good evening', { held: { heldTo: 'rf', slug: 'evening-net' } });
  const first = (await newest(station, 'direct:Q1NET'))!;
  await station.engine.holdings.messaging!.stopSending(first.id);
  await station.engine.holdings.store!.outbound.updateDelivery(first.id, { state: 'acked', at: station.time.now() });

  await station.app.retry(first.id);
  const second = (await newest(station, 'direct:Q1NET'))!;
  expect(second).toMatchObject({ text: 'good evening', transmittedVia: 'rf' });
  expect(second.wireId).not.toBe(first.wireId);
  expect(station.engine.holdings.heldMessages.get(second.id)).toMatchObject({ heldTo: 'rf', slug: 'evening-net' });
  await until(() => station.radio.packets.length === 2);
  expect(station.internet.packets).toEqual([]);
});

test('whoever leaves a net, or comes back, is not overruled by an earlier request that was never acknowledged', async () => {
  const { app, radio, time } = await startConnectedStation({
    config: { extraIdentities: [{ callsign: 'Q0OWN-5', ack: true }] },
  });
  await app.joinNet('hotg');
  // Another callsign is another member.
  await app.send('ANSRVR', 'U HOTG', { as: 'Q0OWN-5', requestAck: false });
  expect(await app.messagesFor('service:ANSRVR')).toMatchObject([{ text: 'J HOTG', cancelledAt: null }, {}]);
  await app.send('ANSRVR', 'U HOTG');
  await app.send('ANSRVR', 'J HOTG', { requestAck: false });
  await app.send('ANSRVR', 'U HOTG');
  await app.send('ANSRVR', 'CQ HOTG good evening', { requestAck: false });
  await time.advance(600_000);
  const sent = radio.packets.map((packet) => packet.slice(packet.indexOf('::') + 12));
  expect(sent).toEqual(['J HOTG{00', 'U HOTG', 'U HOTG{02', 'J HOTG', 'U HOTG{04', 'CQ HOTG good evening']);
  const stopped = (await app.messagesFor('service:ANSRVR')).filter(({ cancelledAt }) => cancelledAt !== null);
  expect(stopped.map(({ wireId }) => wireId)).toEqual(['00', '02', '04']);
});

test('sending again keeps the number of a message that may still be answered, and takes a new one otherwise', async () => {
  const station = await startConnectedStation();
  const { outbound } = station.engine.holdings.store!;
  const sendAgain = async (state: 'failed' | 'rejected', requestAck: boolean) => {
    const peer = `Q1${state.slice(0, 3).toUpperCase()}${requestAck ? 'N' : 'U'}`;
    await station.app.send(peer, 'hello', { requestAck });
    const { id, wireId } = (await newest(station, `direct:${peer}`))!;
    station.engine.holdings.tracker!.forget(id);
    await outbound.updateDelivery(id, { state, at: station.time.now() });
    await station.app.retry(id);
    const all = await station.app.messagesFor(`direct:${peer}`);
    return { count: all.length, sameNumber: all.at(-1)!.wireId === wireId, state: all.at(-1)!.state };
  };
  expect(await sendAgain('failed', true)).toEqual({ count: 1, sameNumber: true, state: 'transmitted' });
  expect(await sendAgain('rejected', true)).toEqual({ count: 2, sameNumber: false, state: 'transmitted' });
  // Neither has a number.
  expect(await sendAgain('failed', false)).toEqual({ count: 2, sameNumber: true, state: 'transmitted' });
});

test.each([
  ['this device', null],
  ['another device', 'sync'],
])(
  'a message that %s has sent goes out again as the same callsign, and without a number where it had none',
  async (_, origin) => {
    const station = await startConnectedStation({ config: { extraIdentities: [{ callsign: 'Q0OWN-5', ack: true }] } });
    await station.app.send('Q1ABC', 'once', { as: 'Q0OWN-5', requestAck: false });
    await station.engine.holdings.store.db.execute('UPDATE messages SET origin = ?', [origin]);
    await station.app.retry((await newest(station, 'direct:Q1ABC@Q0OWN-5'))!.id);
    const sent = await station.app.messagesFor('direct:Q1ABC@Q0OWN-5');
    expect(sent.map(({ wireId }) => wireId)).toEqual([null, null]);
  },
);

test('a path that no radio can carry is told of at the message that APRS-IS took, until it is sent again with another', async () => {
  const station = await startConnectedStation({ config: { path: [...'ABCDEFGHI'], beacons: [] } });
  await station.app.send('Q1ABC', 'need help');
  const { id, transmittedVia } = (await newest(station, 'direct:Q1ABC'))!;
  expect(transmittedVia).toBe('is');
  await until(() => station.app.missedLinks.size > 0);
  const reason = expect.stringMatching(/^Radio: AX\.25 carries at most 8 repeaters/);
  expect(station.app.missedLinks).toEqual(new Map([[id, new Map([[RADIO_CHANNEL, reason]])]]));
  const { hub } = station.engine.holdings;
  await hub.get(RADIO_CHANNEL)!.close();
  await station.app.retry(id);
  await until(() => station.internet.packets.length === 2);
  expect(station.app.missedLinks.size).toBe(1);
  await hub.get(RADIO_CHANNEL)!.connect();

  const pathThatFits = (beacon: BeaconProfile) => ({ ...beacon, path: ['WIDE1-1'] });
  await station.app.updateConfig(({ beacons }) => ({ beacons: beacons.map(pathThatFits) }));
  await station.app.retry(id);
  await until(() => station.radio.packets.length > 0 && station.app.missedLinks.size === 0);
  expect(station.radio.packets).toEqual([expect.stringMatching(/,WIDE1-1::Q1ABC {4}:need help\{/)]);
});

test('a message whose first kind of link refuses it goes out over the other', async () => {
  const station = await startConnectedStation({
    config: { path: [...'ABCDEFGHI'], beacons: [], messageRoute: 'rf-first' },
  });
  await station.app.send('Q1ABC', 'need help');
  expect(await newest(station, 'direct:Q1ABC')).toMatchObject({ state: 'queued' });
  await station.time.advance(5000);
  await until(() => station.internet.packets.length === 1);
  expect(await newest(station, 'direct:Q1ABC')).toMatchObject({ state: 'transmitted', transmittedVia: 'is' });
});

test.each<[string, (station: DrivenStation, message: Message) => Promise<unknown>]>([
  ['answered', (station, { wireId }) => station.hearOnline(`Q1ABC>APRS,TCPIP*,qAC,T2FAKE::Q0OWN    :ack${wireId}`)],
  ['stopped', ({ app }, { id }) => app.stopSending(id)],
  ['stopped on another device', ({ engine }, { id }) => engine.holdings.store.outbound.recordStop(id, 1)],
  ['deleted', ({ app }, { id }) => app.deleteMessage(id)],
])('why a message isn’t sent is told until it is %s', async (_, end) => {
  const station = await startConnectedStation({ config: { path: [...'ABCDEFGHI'], beacons: [], messageRoute: 'rf' } });
  await station.app.send('Q1ABC', 'need help');
  await until(() => station.app.sendError !== null);
  expect(station.app.sendError).toMatchObject({ threadId: 'direct:Q1ABC', blocked: false });
  await end(station, (await newest(station, 'direct:Q1ABC'))!);
  await station.time.advance(10_000);
  expect(station.app.sendError).toBeNull();
});

test.each<[string, (station: DrivenStation, flags: Published<FeatureFlags>) => Promise<unknown>]>([
  ['the group is removed', ({ app }) => app.updateConfig({ messageGroups: [] })],
  [
    'settings without the group are restored',
    async ({ app }) => {
      const backup = await app.exportBackup({ messages: false });
      const settings = { ...backup.settings, [CONFIG_KEY]: { ...app.config, messageGroups: [] } };
      await app.applyBackup({ ...backup, settings }, { mode: 'restore' });
    },
  ],
  ['the feature is switched off', async (_, flags) => flags.set({ ...FLAG_DEFAULTS, 'group-messages': false })],
])('what waits for the radio of a group does not go out over the internet because %s', async (_, end) => {
  const flags = new Published<FeatureFlags>(FLAG_DEFAULTS);
  followStationFlags(flags);
  onTestFinished(() => followStationFlags(ownFlags));
  const messageGroups = [{ name: 'CLUB', enabled: true, receiveVia: [], sendVia: [RADIO_CHANNEL], offAt: null }];
  const station = await startConnectedStation({ config: { messageGroups } });
  await station.app.updateConfig(({ channels }) => ({
    channels: channels.map((channel) => ({ ...channel, enabled: channel.id !== RADIO_CHANNEL })),
  }));
  await station.app.send('CLUB', 'at the usual place');
  await end(station, flags);
  await station.connected();
  await station.time.advance(60_000);
  expect(await newest(station, 'group:CLUB')).toMatchObject({ state: 'queued', cancelledAt: expect.any(Number) });
});

test('what is written to a group that left the list waits for a link, whatever becomes of other groups and of the station', async () => {
  const first = await startConnectedStation();
  const { channels } = first.app.config;
  await first.app.updateConfig({ channels: [] });
  for (const text of ['good', 'bye']) {
    await first.app.send('CLUB1', text, { toGroup: true });
    await first.app.updateConfig({ messageGroups: [] });
  }
  await first.stop();
  const second = await startConnectedStation({ database: first.database, time: first.time });
  await second.app.updateConfig({ channels });
  await second.connected();
  await second.time.advance(10_000);
  await until(() => second.radio.packets.length === 2);
});

test('nothing more goes out under a callsign that was given up; sent again, a message bears the new one', async () => {
  const station = await startConnectedStation({ config: { retryWhenHeard: 'always', messageRetrySeconds: 10 } });
  await station.app.send('Q1ABC', 'long ago');
  await station.time.advance(600_000);
  await until(() => station.app.heardWatches.length === 1);
  await station.app.send('Q1ABC', 'just now');
  await station.app.updateConfig({ callsign: 'Q0NEW' });
  await until(() => station.app.heardWatches.length === 0);
  await station.connected();

  const sent = station.radio.packets.length;
  await station.hearOnAir('Q1ABC>APRS:>here I am');
  await station.time.advance(600_000);
  expect(station.radio.packets.slice(sent)).toEqual([]);
  await station.app.retry((await newest(station, 'direct:Q1ABC'))!.id);
  await until(() => station.radio.packets.length > sent);
  expect(station.radio.packets.at(-1)).toMatch(/^Q0NEW>.*:just now/);
});

test('no message waits under a callsign that the end of the station, or a backup, has replaced', async () => {
  const first = await startConnectedStation();
  await first.app.send('Q1ABC', 'hello');
  const { settings } = first.engine.holdings.store!;
  await saveConfig(settings, { ...first.app.config, callsign: 'Q0NEW' });
  await first.stop();
  const second = await startConnectedStation({ database: first.database, time: first.time });
  await second.time.advance(600_000);
  expect(second.radio.packets).toEqual([]);

  await second.app.send('Q1ABC', 'hello again');
  const sections = { settings: true, messages: false, blocked: false, coverage: false };
  const backup = await second.app.exportBackup(sections);
  const replaced = JSON.parse(JSON.stringify(backup).replaceAll('Q0NEW', 'Q0NEXT'));
  await second.app.applyBackup(replaced, { mode: 'restore', sections });
  await second.connected();
  expect(second.app.config.callsign).toBe('Q0NEXT');
  await second.time.advance(600_000);
  expect(second.radio.packets).toEqual([expect.stringMatching(/^Q0NEW>.*:hello again/)]);
});

test('what was written before the station had a callsign goes out as soon as it has one', async () => {
  const station = await startConnectedStation({ config: { callsign: 'N0CALL' } });
  await station.app.send('Q1ABC', 'hello');
  await until(() => station.app.sendError !== null);
  await station.app.updateConfig({ callsign: 'Q0OWN' });
  await station.connected();
  await station.time.advance(10_000);
  await until(() => station.radio.packets.length === 1);
  expect(station.radio.packets[0]).toMatch(/^Q0OWN>.*:hello/);
  await until(() => station.app.sendError === null);
});

test('restarts use up no attempts of a message that was sent again long after its first time', async () => {
  const first = await startConnectedStation();
  const { time, database } = first;
  await first.app.send('Q1ABC', 'anybody there?');
  const { id } = (await newest(first, 'direct:Q1ABC'))!;
  await time.advance(3_600_000);
  expect((await newest(first, 'direct:Q1ABC'))!.state).toBe('failed');
  await first.app.retry(id);
  await first.shown();
  await first.stop();
  for (const attempts of [2, 2, 2]) {
    time.sleep(1000);
    const again = await startConnectedStation({ time, database });
    await time.advance(5000);
    expect(await newest(again, 'direct:Q1ABC')).toMatchObject({ state: 'transmitted', attempts });
    await again.stop();
  }
});

test('a message that only the device on the air can carry is left to it', async () => {
  const station = await startConnectedStation();
  const { holdings } = station.engine;
  holdings.lease = { current: { kind: 'elsewhere' } } as StationLease;
  await station.app.send('Q1ABC', 'this one can go from here');
  expect(await newest(station, 'direct:Q1ABC')).toMatchObject({ origin: null, state: 'transmitted' });

  await station.app.updateConfig(({ channels }) => ({
    channels: channels.map((channel) => ({ ...channel, enabled: channel.id === RADIO_CHANNEL })),
  }));
  await Promise.all(
    [1, 2].map(() => station.app.send('Q1ABC', 'online', { held: { heldTo: 'internet' }, requestAck: false })),
  );
  const relayed = (await station.app.messagesFor('direct:Q1ABC')).slice(1);
  expect(relayed).toHaveLength(2);
  for (const { id, origin } of relayed) {
    expect(origin).toBe('relay');
    expect(id).toMatch(/^out:.+:[0-9]+:relay:is:noack$/);
  }

  // Sent again it is still one message, or it would go out from here as well.
  await station.app.retry(relayed[0]!.id);
  const origins = async (thread: string) => (await station.app.messagesFor(thread)).map(({ origin }) => origin);
  expect(await origins('direct:Q1ABC')).toEqual([null, 'relay', 'relay']);

  await station.app.updateConfig({ channels: [] });
  await station.app.joinNet('hikers');
  expect(await origins('service:ANSRVR')).toEqual(['relay']);
  await station.app.send('CLUB1', 'to a group that is no longer listed', { toGroup: true });
  await station.app.retry((await newest(station, 'group:CLUB1'))!.id);
  expect(await origins('group:CLUB1')).toEqual(['relay']);
  const [first] = await station.app.messagesFor('direct:Q1ABC');
  for (const state of ['failed', 'acked'] as const) {
    holdings.tracker.forget(first!.id);
    await holdings.store.outbound.updateDelivery(first!.id, { state, at: station.time.now() });
    await station.app.retry(first!.id);
  }
  expect(await origins('direct:Q1ABC')).toEqual([null, 'relay', 'relay', 'relay', 'relay']);
});

test('a failed message that is left to the device on the air no longer waits here for its station', async () => {
  const station = await startConnectedStation({ config: { retryWhenHeard: 'always' } });
  const { holdings } = station.engine;
  await station.app.send('Q1ABC', 'hello');
  await station.time.advance(1_800_000);
  await until(() => station.app.heardWatches.length === 1);
  holdings.lease = { current: { kind: 'elsewhere' } } as StationLease;
  await station.app.updateConfig({ channels: [] });
  await station.app.retry((await newest(station, 'direct:Q1ABC'))!.id);
  expect(await newest(station, 'direct:Q1ABC')).toMatchObject({ origin: 'relay' });
  await until(() => station.app.heardWatches.length === 0);
});

test('what was written before another device was known to be on the air is left to it', async () => {
  const station = await startConnectedStation({ config: { channels: [] } });
  const { holdings } = station.engine;
  for (const text of ['just started', 'by hand']) await station.app.send('Q1ABC', text);
  const [first, second] = await station.app.messagesFor('direct:Q1ABC');
  await station.app.stopSending(second!.id);
  holdings.lease = { current: { kind: 'elsewhere' } } as StationLease;
  const { sending } = holdings.modules;
  await Promise.all([sending.leaveWaiting(), sending.leaveWaiting()]);
  const waiting = async () => (await station.app.messagesFor('direct:Q1ABC')).map(({ text, origin }) => [text, origin]);
  expect(await waiting()).toEqual([
    ['by hand', null],
    ['just started', 'relay'],
  ]);
  await station.app.retry(second!.id);
  expect((await waiting()).map(([, origin]) => origin)).toEqual(['relay', 'relay']);
  expect(holdings.tracker.get(first!.id)).toBeUndefined();
});

test('a reply typed into a notification goes out like one from the conversation, or says why not', async () => {
  let act: (action: ConversationAction) => void = () => {};
  const notifications = {
    ...NO_NOTIFICATIONS,
    onConversationAction(handler: typeof act) {
      act = handler;
      return () => {};
    },
  };
  const station = await startConnectedStation({ surroundings: { notifications } });
  await station.hearOnAir('Q1ABC-7>APRS::Q0OWN    :lunch?{07');
  await station.hearOnAir('Q1ABC-7>APRS::BLN1     :fair on Sunday');
  expect(station.window.threads.get().unread).toBe(2);
  act({ kind: 'reply', threadId: 'direct:Q1ABC', text: ' at noon ' });
  act({ kind: 'reply', threadId: 'bulletin:general', text: 'at noon' });
  await until(() => station.radio.packets.some((packet) => packet.includes('::Q1ABC-7  :at noon{')));
  await station.shown();
  expect(station.window.threads.get().unread).toBe(0);
  expect(await station.app.messagesFor('bulletin:general')).toHaveLength(1);
});
