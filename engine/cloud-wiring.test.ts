import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AppConfig } from '../config/app-config';
import { clearAppLog, readAppLog } from '../foundation/app-log';
import { type DrivenStation, startDrivenStation, until } from '../test/driven-station';
import { FakeAccount, type FakeDevice } from '../test/fake-account';
import { frameOf } from '../test/frame-of';
import { type BeaconControllerDeps, noBeacons } from './features/beaconing';

let account: FakeAccount;
let device: FakeDevice;
let station: DrivenStation;
let beacons: BeaconControllerDeps;
const beaconRoutes: unknown[] = [];

beforeEach(() => {
  account = new FakeAccount();
  device = account.device('Shack');
  clearAppLog();
});
afterEach(() => station.stop());

async function start(config: Partial<AppConfig> = {}): Promise<void> {
  station = await startDrivenStation({
    config,
    features: {
      cloud: device.cloud,
      beacons: (deps) => {
        beacons = deps;
        const beaconNow = async (options: unknown) => {
          beaconRoutes.push(options);
          return 'No fix';
        };
        return { ...noBeacons(deps), beaconNow };
      },
    },
  });
}

const logged = (area: string) => readAppLog().flatMap((line) => new RegExp(` ${area} +(.*)`).exec(line)?.[1] ?? []);

test('the log tells once that the back-end is out of reach, and for how long it was', async () => {
  await start();
  device.settings = 'error';
  await station.app.syncSettingsNow();
  await station.time.advance(60_000);
  await station.app.syncSettingsNow();
  for (const kind of ['dropped', 'dropped', 'ready'] as const) device.line?.onLine({ kind });
  await station.time.advance(240_000);
  expect(station.app.syncStatus.kind).toBe('error');
  device.settings = 'ok';
  await station.app.syncSettingsNow();
  expect(logged('sync')).toEqual([
    'settings: no answer from the server (offline, or it failed)',
    'live line: dropped',
    'live line: open again after 0 s of "dropped"',
    'settings: working again after 5 min of "no answer from the server (offline, or it failed)"',
  ]);
});

test('the other devices learn how the one on the air is doing, and can ask it to beacon', async () => {
  await start();
  await station.connected();
  await station.shown();
  const place = '!4903.50N/07201.75W-';
  const at = station.time.now();
  await station.engine.holdings.hub!.send(frameOf(`Q0OWN>APRS,WIDE1-1:${place}`));
  const sent = { latitude: 49, longitude: -72, atMs: at, gps: true, overRf: true, overInternet: false };
  beacons.onBeaconSent?.({ ...sent, callsign: 'Q0OWN' });
  beacons.onBeaconSent?.({ ...sent, callsign: 'Q0OWN-7', atMs: at + 1 });
  beacons.onBeaconSent?.({ ...sent, callsign: 'Q0OWN', atMs: at + 2, object: true });
  await station.time.advance(1500);
  expect(account.report).toMatchObject({
    links: [
      { name: 'Internet', rf: false, up: true },
      { name: 'Radio', rf: true, up: true },
    ],
    beacon: { at, rf: true, internet: false, repeated: false },
  });

  await station.hearOnAir(`Q0OWN>APRS,Q9DIG*:${place}`);
  await station.time.advance(21_500);
  expect(account.report?.beacon).toMatchObject({ at, repeated: true });

  device.asksForBeacon = true;
  await station.app.refreshLease();
  await until(() => account.report?.asked !== null);
  expect(beaconRoutes).toEqual([{ route: 'rf' }]);
  expect(account.report?.asked).toEqual({ at: station.time.now(), problem: 'No fix' });
});

const HEARD = 'Q1ABC>APRS,TCPIP*::Q0OWN    :welcome{1';

test.each([
  { onboardingCompleted: true, state: 'skip', texts: [] },
  { onboardingCompleted: false, state: 'done', texts: ['welcome'] },
] as const)(
  'a device that is set up (already: $onboardingCompleted) has the messages of the last days: $texts',
  async ({ onboardingCompleted, state, texts }) => {
    device.history = [{ line: HEARD, receivedAt: Date.UTC(2025, 11, 31), acked: true }];
    await start({ onboardingCompleted });
    await station.shown();
    await expect.poll(() => station.app.historyState(), { timeout: 5000 }).toBe(state);
    expect(await station.app.setHistoryWanted(false)).toBe(state);
    expect((await station.app.messagesFor('direct:Q1ABC')).map(({ text }) => text)).toEqual(texts);
  },
);

test('a push wakes the station for what it is about', async () => {
  await start();
  account.holder = account.device('Attic');
  device.missed = [{ line: HEARD, receivedAt: station.time.now(), acked: false }];
  for (const kind of ['mail', 'missed', 'lease', 'records'] as const) await device.wake?.(kind);
  expect(logged('push')).toEqual([
    'mail: nothing collected (offline, unregistered or busy)',
    'missed: 1 messages filed from the server',
    'lease: not holding (held by Attic), 0 sent (0 retries due), 0 still queued',
    'records: records ok',
  ]);
});
