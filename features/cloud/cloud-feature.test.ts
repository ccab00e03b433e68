import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type * as DrivenStations from '../../test/driven-station';
import { DrivenTime } from '../../test/driven-time';
import { FakeCloud } from '../../test/fake-cloud';
import { RecordServer } from '../../test/record-server';

type DrivenStation = DrivenStations.DrivenStation;

let backEnd: FakeCloud;
const running: DrivenStation[] = [];

beforeEach(async () => {
  backEnd = new FakeCloud();
  backEnd.account = new RecordServer();
  await backEnd.start();
  vi.stubEnv('EXPO_PUBLIC_API_BASE_URL', backEnd.url);
});
afterEach(async () => {
  await Promise.all(running.splice(0).map((station) => station.stop()));
  vi.unstubAllEnvs();
  await backEnd.stop();
});

/** A station with its own copy of the app, as on a device of its own. */
async function startDevice(name: string, options: DrivenStations.DrivenStationOptions = {}): Promise<DrivenStation> {
  vi.resetModules();
  const { startDrivenStation }: typeof DrivenStations = await import('../../test/driven-station');
  const { CLOUD } = await import('./cloud-feature');
  const station = await startDrivenStation({ ...options, features: { cloud: CLOUD } });
  running.push(station);
  await station.app.setDeviceName(name);
  return station;
}

test('two devices of an account are one station', { timeout: 60_000 }, async () => {
  const home = await startDevice('Shack');
  const { until } = await import('../../test/driven-station');
  await home.connected();
  await home.time.advance(120_000);
  await until(() => home.app.lease.kind === 'here');
  const phone = await startDevice('Phone', { config: { channels: [] }, time: new DrivenTime(home.time.now()) });
  await until(() => phone.app.lease.kind === 'elsewhere');
  expect(phone.app.lease).toMatchObject({
    holderHasRf: true,
    report: { links: [{ name: 'Radio' }, { name: 'Internet' }] },
  });
  const texts = async (device: DrivenStation) => (await device.app.messagesFor('direct:Q1ABC')).map(({ text }) => text);
  const bothGoOn = () => Promise.all([home, phone].map(({ time }) => time.advance(3500)));

  await home.hearOnAir('Q1ABC>APRS::Q0OWN    :Where are you?{1');
  await bothGoOn();
  await expect.poll(() => texts(phone)).toEqual(['Where are you?']);

  await phone.app.send('Q1ABC', 'On my way');
  await bothGoOn();
  await until(() => home.radio.packets.some((packet) => packet.includes(':On my way{')));
  await expect.poll(() => texts(phone)).toEqual(['Where are you?', 'On my way']);

  expect(await phone.app.takeOverStation()).toBe(true);
  expect(phone.app.lease.kind).toBe('here');
  await until(() => home.app.lease.kind === 'elsewhere');
});
