import { afterEach, expect, test, vi } from 'vitest';
import { parseCallsign } from '../../core';
import { relayRequestId } from '../../messaging/relay-ids';
import { type DrivenStation, RADIO_CHANNEL, startDrivenStation, until } from '../../test/driven-station';
import type { LeaseStatus, StationLease } from '../features/cloud';

let station: DrivenStation;
afterEach(() => station.stop());

const HERE: LeaseStatus = { kind: 'here', station: 'Q0OWN' };
const FREE: LeaseStatus = { kind: 'free' };

/** The back-end's word on which device is on the air. */
class FakeLease implements StationLease {
  current: LeaseStatus = FREE;
  readonly released: string[] = [];
  async refresh(): Promise<void> {}
  async refreshIfDue(): Promise<void> {}
  async report(): Promise<void> {}
  emergency(): void {}
  async requestBeacon(): Promise<'asked'> {
    return 'asked';
  }
  async takeOver(): Promise<boolean> {
    this.current = HERE;
    return true;
  }
  async release(callsign: string): Promise<void> {
    this.released.push(callsign);
  }
}

async function startWithLease(): Promise<FakeLease> {
  station = await startDrivenStation();
  await station.connected();
  const lease = new FakeLease();
  station.engine.holdings.lease = lease;
  return lease;
}

type Writer = 'here' | 'elsewhere';
type Route = Parameters<typeof relayRequestId>[2];

async function writeRelay(
  writer: Writer,
  to: string,
  text: string,
  route?: Route,
  age = 0,
  toGroup = false,
): Promise<string> {
  const { outbound, installId } = station.engine.holdings.store!;
  const createdAt = station.time.now() - age;
  const id = relayRequestId(writer === 'here' ? installId : 'other', createdAt, route);
  const [callsign, from] = [parseCallsign(to)!, parseCallsign('Q0OWN')!];
  await outbound.recordOutbound({ id, to: callsign, from, text, wireId: null, createdAt, relay: true, toGroup });
  station.time.sleep(1);
  return id;
}

test('the device that is on the air sends what the others wrote, each message by the links it is meant for', async () => {
  const lease = await startWithLease();
  await writeRelay('elsewhere', 'Q1ABC', 'too late', {}, 900_001);
  await writeRelay('elsewhere', 'Q1ABC', 'by radio', { heldTo: 'rf' });
  await writeRelay('elsewhere', 'Q2ABC', 'no answer', { heldTo: 'internet', noAck: true });
  await writeRelay('here', 'Q3ABC', 'my own');
  const { relays } = station.engine.holdings.modules;
  const onAir = () => station.radio.packets.map((packet) => packet.slice(packet.indexOf('::') + 2));
  const online = () => station.internet.packets.map((packet) => packet.slice(packet.indexOf('::') + 2));

  // Nobody is the station: everybody sends for themselves.
  await relays.pass();
  await until(() => onAir().length > 0);
  expect(onAir()).toEqual([expect.stringMatching(/^Q3ABC {4}:my own\{/)]);

  await station.app.updateConfig(({ channels }) => ({
    channels: channels.map((channel) => (channel.id === RADIO_CHANNEL ? { ...channel, enabled: false } : channel)),
  }));
  expect(await station.app.takeOverStation()).toBe(true);
  await until(() => relays.held.length > 0);
  expect(relays.held).toEqual([{ id: expect.stringMatching(/:relay:rf$/), reason: 'no-radio' }]);
  await until(() => online().includes('Q2ABC    :no answer'));

  await station.app.updateConfig(({ channels }) => ({ channels: channels.map((c) => ({ ...c, enabled: true })) }));
  await station.connected();
  await Promise.all([relays.pass(), relays.pass()]);
  await until(() => onAir().length > 1);
  expect(onAir().slice(1)).toEqual([expect.stringMatching(/^Q1ABC {4}:by radio\{/)]);
  expect(relays).toMatchObject({ held: [], sentCount: 3 });
  expect([...station.engine.holdings.heldMessages.values()]).toMatchObject([{ heldTo: 'internet' }, { heldTo: 'rf' }]);
  expect(lease.current).toEqual(HERE);
});

test('what another device wrote to a group stays in its room, though this device has no such group', async () => {
  await startWithLease();
  await writeRelay('elsewhere', 'CLUB1', 'to everybody', { noAck: true }, 0, true);
  expect(await station.app.takeOverStation()).toBe(true);
  await until(() => station.radio.packets.some((packet) => packet.endsWith('::CLUB1    :to everybody')));
  await station.shown();
  expect(await station.app.messagesFor('group:CLUB1')).toMatchObject([{ text: 'to everybody', state: 'transmitted' }]);
});

test.each(['deleteMessage', 'stopSending'] as const)(
  '%s keeps a message unsent while those before it go out',
  async (end) => {
    await startWithLease();
    const { messaging, modules } = station.engine.holdings;
    let second = '';
    const send = vi.spyOn(messaging!, 'send').mockImplementation(async () => {
      await station.app[end](second);
      return { groupId: 'first', messageIds: ['first'], queued: [] };
    });
    await writeRelay('here', 'Q1ABC', 'first');
    second = await writeRelay('here', 'Q2ABC', 'second');
    await modules.relays.pass();
    // The station makes passes of its own as well.
    expect(new Set(send.mock.calls.map(([to]) => to))).toEqual(new Set(['Q1ABC']));
  },
);

test('a device that takes the station over does not repeat what the one before it has just sent', async () => {
  await startWithLease();
  const { holdings } = station.engine;
  const sentMeanwhile = await writeRelay('here', 'Q1ABC', 'sent');
  await writeRelay('here', 'Q2ABC', 'waiting');
  const syncNow = async () => {
    await station.app.deleteMessage(sentMeanwhile);
    return 'ok' as const;
  };
  holdings.recordSyncer = { syncNow, sendSoon() {} };
  await station.app.takeOverStation();
  const isWaiting = expect.stringContaining(':waiting{');
  await expect.poll(() => station.radio.packets).toContainEqual(isWaiting);
  expect(station.radio.packets).toEqual([isWaiting]);
});

test('what the device on the air leaves waiting, or never hears of, goes out from the one that wrote it', async () => {
  const lease = await startWithLease();
  lease.current = { kind: 'elsewhere' } as LeaseStatus;
  const { relays } = station.engine.holdings.modules;
  const unheard = await writeRelay('here', 'Q1ABC', 'unheard');
  vi.spyOn(relays, 'relayPending').mockImplementation(async (ids) => new Set(ids.filter((id) => id === unheard)));
  await writeRelay('here', 'Q2ABC', 'left');
  await relays.pass();
  expect(relays.sentCount).toBe(1);
  await until(() => station.radio.packets.some((packet) => packet.includes(':unheard{')));
  await station.time.advance(60_000);
  await until(() => station.radio.packets.some((packet) => packet.includes(':left{')));
});

test('it acknowledges what another device has received since it holds the station, once', async () => {
  const lease = await startWithLease();
  const { relays } = station.engine.holdings.modules;
  await station.hearOnline('Q1ABC>APRS,TCPIP*::Q0OWN    :for all of us{41');
  await station.engine.holdings.store!.db.execute("UPDATE messages SET origin = 'sync'");
  const acks = () => station.internet.packets.filter((packet) => packet.endsWith('ack41')).length;
  await until(() => acks() === 1);
  await relays.acknowledgeForOthers();
  lease.current = HERE;
  relays.holdingSince = station.time.now() - 60_000;
  await relays.acknowledgeForOthers();
  await relays.acknowledgeForOthers();
  await until(() => acks() === 2);
});

test('a station that takes another callsign gives up the old one', async () => {
  const lease = await startWithLease();
  for (const callsign of ['Q0OWN-0', 'Q0NEW-7', '', 'Q0OWN']) await station.app.updateConfig({ callsign });
  expect(lease.released).toEqual(['Q0OWN', 'Q0NEW-7']);
});
