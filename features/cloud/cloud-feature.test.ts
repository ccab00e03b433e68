/*
 * Runs two whole stations against one fake back-end: one at home with a radio, and a phone without
 * channels. The test follows messages from the phone through the back-end to the radio and back,
 * then moves the station to the phone. Clocks are advanced by hand, so minutes of station time
 * need no real waiting. The back-end has to be up and its address stubbed before `startDevice`
 * imports the app.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { InboundNotice } from '../../engine/notifications/api';
import type * as DrivenStations from '../../test/driven-station';
import { DrivenTime } from '../../test/driven-time';
import { FakeCloud } from '../../test/fake-cloud';
import { RecordServer } from '../../test/record-server';

type DrivenStation = DrivenStations.DrivenStation;

// Each device loads the whole station anew, which takes a busy machine half a minute.
vi.setConfig({ testTimeout: 180_000 });

let backEnd: FakeCloud;
/**
 * Filled by `startDevice` and emptied after each test, so stations are stopped even when a test
 * fails half-way.
 */
const running: DrivenStation[] = [];

beforeEach(async () => {
  backEnd = new FakeCloud();
  backEnd.account = new RecordServer();
  await backEnd.start();
  vi.stubEnv('EXPO_PUBLIC_API_BASE_URL', backEnd.url);
});
afterEach(async () => {
  // `splice(0)` empties the list as it hands the stations over. They stop before the back-end they
  // talk to.
  await Promise.all(running.splice(0).map((station) => station.stop()));
  vi.unstubAllEnvs();
  await backEnd.stop();
});

/** A station with its own copy of the app, as on a device of its own. */
async function startDevice(name: string, options: DrivenStations.DrivenStationOptions = {}): Promise<DrivenStation> {
  // Makes the imports below load new module instances, so that two devices share no module state.
  // Both must therefore stay dynamic and come after this line.
  vi.resetModules();
  const { startDrivenStation }: typeof DrivenStations = await import('../../test/driven-station');
  const { CLOUD } = await import('./cloud-feature');
  const station = await startDrivenStation({ ...options, features: { cloud: CLOUD } });
  running.push(station);
  await station.app.setDeviceName(name);
  return station;
}

test('a phone without a link writes and hears through the station at home, and can take its place', async () => {
  const home = await startDevice('Shack');
  const { until } = await import('../../test/driven-station');
  await home.connected();
  await home.time.advance(120_000);
  // The phone is started once home holds the station, so home is the holder it finds.
  await until(() => home.app.lease.kind === 'here');

  const notices: InboundNotice[] = [];
  const { NO_NOTIFICATIONS } = await import('../../engine/notifications/api');
  const notifyInboundMessage = async (_: unknown, notice: InboundNotice) => void notices.push(notice);
  const phone = await startDevice('Phone', {
    config: { channels: [] },
    surroundings: { notifications: { ...NO_NOTIFICATIONS, notifyInboundMessage } },
    time: new DrivenTime(home.time.now()),
  });
  // Moves both clocks by the same 3.5 seconds, so that each device gets its turn in the exchange.
  const bothGoOn = () => Promise.all([home, phone].map(({ time }) => time.advance(3500)));
  await until(() => phone.app.leaseHolder === 'install-1');
  expect(phone.app.lease).toMatchObject({
    holderHasRf: true,
    report: { links: [{ name: 'Radio', up: true }, { name: 'Internet' }] },
  });

  await phone.app.send('Q1ABC', 'On my way');
  expect(await phone.app.messagesFor('direct:Q1ABC')).toMatchObject([{ origin: 'relay', state: 'queued' }]);
  await bothGoOn();
  await until(() => home.radio.packets.some((packet) => packet.includes(':On my way{')));
  // Takes the two characters after the brace in the last packet: one ending in `:On my way{07`
  // gives 07. The acknowledgement below has to carry this number to match. The addressee there is
  // padded to the nine characters APRS asks for.
  const number = /\{(..)/.exec(home.radio.packets.at(-1)!)![1]!;
  await home.hearOnAir(`Q1ABC>APRS::Q0OWN    :ack${number}`);
  await bothGoOn();
  await expect
    .poll(() => phone.app.messagesFor('direct:Q1ABC'))
    .toMatchObject([{ text: 'On my way', wireId: number, state: 'acked', sentBy: 'Shack' }]);

  // What is stopped here ends there, where it would be repeated for minutes.
  await phone.app.send('Q3ABC', 'Never mind');
  const neverMind = ({ app }: DrivenStation) => app.messagesFor('direct:Q3ABC');
  await bothGoOn();
  await expect.poll(() => neverMind(phone)).toMatchObject([{ state: 'transmitted' }]);
  await phone.app.stopSending((await neverMind(phone))[0]!.id);
  await bothGoOn();
  await expect.poll(() => neverMind(home)).toMatchObject([{ cancelledAt: expect.any(Number) }]);
  // Leaves home a further minute in which an unstopped message could go out again; the count below
  // must still be one.
  await home.time.advance(60_000);
  expect(home.radio.packets.filter((packet) => packet.includes(':Never mind{'))).toHaveLength(1);

  // More than a handful of messages at once is no news but a past.
  for (const n of [1, 2, 3, 4, 5, 6, 7]) home.radio.hear(`Q2ABC>APRS::Q0OWN    :number ${n}{1${n}`);
  // The messages are numbered 11 to 17, so this waits for the answer to the seventh.
  await until(() => home.radio.packets.some((packet) => packet.endsWith(':ack17')));
  await bothGoOn();
  // The phone's conversation gets the full seven, while the wait below is for five notices.
  await expect.poll(async () => (await phone.app.messagesFor('direct:Q2ABC')).length).toBe(7);
  await until(() => notices.length === 5);
  expect(notices[0]).toMatchObject({ muted: false, conversation: true });

  expect(await phone.app.takeOverStation()).toBe(true);
  expect(phone.app.lease.kind).toBe('here');
  // Home learns from the back-end that it was replaced, and its beacon is then held back with the
  // name of the new holder.
  await until(() => home.app.leaseHolder === 'install-2');
  expect(home.engine.holdings.hub?.transmitHeld).toBe('Beaconing from install-2. Take over to beacon here.');
});
