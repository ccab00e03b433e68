import { afterEach, expect, test, vi } from 'vitest';
import type * as DrivenStations from '../test/driven-station';
import { FakeAccount } from '../test/fake-account';
import type { InboundNotice } from './notifications/api';

type DrivenStation = DrivenStations.DrivenStation;

const running: DrivenStation[] = [];
afterEach(async () => {
  await Promise.all(running.splice(0).map((station) => station.stop()));
});

/** A station with its own copy of the app, as on a device of its own. */
async function startDevice(options: DrivenStations.DrivenStationOptions): Promise<DrivenStation> {
  vi.resetModules();
  const { startDrivenStation }: typeof DrivenStations = await import('../test/driven-station');
  const station = await startDrivenStation({ database: undefined, ...options });
  running.push(station);
  return station;
}

test('a phone without a link writes and hears through the station at home, and can take its place', {
  timeout: 30_000,
}, async () => {
  const account = new FakeAccount();
  const home = await startDevice({ features: { cloud: account.device('Shack').cloud } });
  const { until } = await import('../test/driven-station');
  await home.connected();
  await home.shown();
  await until(() => home.app.lease.kind === 'here');

  const notices: InboundNotice[] = [];
  const { NO_NOTIFICATIONS } = await import('./notifications/api');
  const notifyInboundMessage = async (_: unknown, notice: InboundNotice) => void notices.push(notice);
  const phone = await startDevice({
    config: { channels: [] },
    features: { cloud: account.device('Phone').cloud },
    surroundings: { notifications: { ...NO_NOTIFICATIONS, notifyInboundMessage } },
  });
  const bothGoOn = () => Promise.all([home, phone].map(({ time }) => time.advance(3500)));
  expect(phone.app.leaseHolder).toBe('Shack');

  await phone.app.send('Q1ABC', 'On my way');
  expect(await phone.app.messagesFor('direct:Q1ABC')).toMatchObject([{ origin: 'relay', state: 'queued' }]);
  await bothGoOn();
  await until(() => home.radio.packets.some((packet) => packet.includes(':On my way{')));
  const number = /\{(..)/.exec(home.radio.packets.at(-1)!)![1]!;
  await home.hearOnAir(`Q1ABC>APRS::Q0OWN    :ack${number}`);
  await bothGoOn();
  await phone.shown();
  expect(await phone.app.messagesFor('direct:Q1ABC')).toMatchObject([
    { text: 'On my way', wireId: number, state: 'acked', sentBy: 'Shack' },
  ]);

  // More than a handful of messages at once is no news but a past.
  for (const n of [1, 2, 3, 4, 5, 6, 7]) home.radio.hear(`Q2ABC>APRS::Q0OWN    :number ${n}{1${n}`);
  await until(() => home.radio.packets.some((packet) => packet.endsWith(':ack17')));
  await bothGoOn();
  await until(() => notices.length > 0);
  await phone.shown();
  expect(notices).toHaveLength(5);
  expect(notices[0]).toMatchObject({ muted: false, conversation: true });

  expect(await phone.app.takeOverStation()).toBe(true);
  await home.shown();
  expect(home.app.leaseHolder).toBe('Phone');
  expect(home.engine.holdings.hub?.transmitHeld).toBe('Beaconing from Phone. Take over to beacon here.');
});
