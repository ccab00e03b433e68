import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import type { BeaconControllerDeps } from '../../features/beacon/beacon-controller';
import { CLOUD } from '../../features/cloud/cloud-feature';
import { handlePush } from '../../features/cloud/push/push-handling';
import { createLeaseApi } from '../../features/cloud/station-lease';
import { parseStationReport } from '../../features/cloud/station-report';
import { isRecord } from '../../foundation/json';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import { type DrivenStation, IS_CHANNEL, startDrivenStation, until } from '../../test/driven-station';
import { DrivenTime } from '../../test/driven-time';
import { FakeCloud } from '../../test/fake-cloud';
import { frameOf } from '../../test/frame-of';
import { noBeacons } from '../../test/no-features';
import { RecordServer } from '../../test/record-server';
import type { AccountAnswer } from '../features/cloud';
import { NO_NOTIFICATIONS } from '../notifications/api';

const settings = vi.hoisted(() => ({ API_BASE_URL: '' }));
vi.mock('../../foundation/build-settings', async (original) =>
  Object.assign(settings, { ...(await original<object>()) }),
);

let backEnd: FakeCloud;
let station: DrivenStation;
let time: DrivenTime;
let beacons: BeaconControllerDeps;
const beaconRoutes: unknown[] = [];

beforeEach(async () => {
  time = new DrivenTime();
  backEnd = new FakeCloud();
  backEnd.now = () => time.now();
  backEnd.account = new RecordServer();
  await backEnd.start();
  settings.API_BASE_URL = backEnd.url;
  clearAppLog();
});
afterEach(async () => {
  await station.stop();
  await backEnd.stop();
});

async function start(config: Partial<AppConfig> = {}, notifications = NO_NOTIFICATIONS): Promise<void> {
  station = await startDrivenStation({
    config,
    time,
    surroundings: { notifications },
    features: {
      cloud: CLOUD,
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
/** What the station last told of itself. */
const report = () =>
  backEnd
    .to('/api/sync/lease')
    .flatMap(({ body }) => (isRecord(body) && parseStationReport(body.report)) || [])
    .at(-1);

test('the log tells once that the back-end is out of reach, and for how long it was', async () => {
  await start();
  await until(() => logged('sync').includes('live line: open') && station.app.syncStatus.kind === 'ok');
  await backEnd.stop();
  await until(() => logged('sync').includes('live line: dropped'));
  await station.app.syncSettingsNow();
  await time.advance(300_000);
  expect((await station.app.syncSettingsNow()).kind).toBe('error');
  await backEnd.start();
  expect((await station.app.syncSettingsNow()).kind).toBe('ok');
  const lines = () => logged('sync').filter((line) => /^(settings|live line)/.test(line));
  await expect
    .poll(() => lines().sort())
    .toEqual([
      'live line: dropped',
      'live line: open',
      'live line: open again after 5 min of "dropped"',
      'settings: no answer from the server (offline, or it failed)',
      'settings: working again after 5 min of "no answer from the server (offline, or it failed)"',
    ]);
});

test('the other devices learn how the one on the air is doing, and can ask it to beacon', async () => {
  await start();
  await station.connected();
  await time.advance(120_000);
  await until(() => station.app.lease.kind === 'here');
  const place = '!4903.50N/07201.75W-';
  const at = time.now();
  await station.engine.holdings.hub!.send(frameOf(`Q0OWN>APRS,WIDE1-1:${place}`));
  const sent = { latitude: 49, longitude: -72, atMs: at, gps: true, overRf: true, overInternet: false };
  beacons.onBeaconSent?.({ ...sent, callsign: 'Q0OWN' });
  beacons.onBeaconSent?.({ ...sent, callsign: 'Q0OWN-7', atMs: at + 1 });
  beacons.onBeaconSent?.({ ...sent, callsign: 'Q0OWN', atMs: at + 2, object: true });
  await time.advance(1500);
  await expect.poll(report).toMatchObject({
    links: [
      { name: 'Radio', rf: true, up: true },
      { name: 'Internet', rf: false, up: true },
    ],
    beacon: { at, rf: true, internet: false, repeated: false },
  });

  await station.hearOnAir(`Q0OWN>APRS,Q9DIG*:${place}`);
  await time.advance(21_500);
  await expect.poll(report).toMatchObject({ beacon: { at, repeated: true } });

  await createLeaseApi(backEnd.newInstall()).post('Q0OWN', 'beacon');
  await expect.poll(report).toMatchObject({ asked: { at: time.now(), problem: 'No fix' } });
  expect(beaconRoutes).toEqual([{ route: 'rf' }]);
});

test('a device that signs out is no longer held back by the others of the account', async () => {
  await start();
  await until(() => logged('sync').includes('live line: open'));
  await createLeaseApi(backEnd.newInstall()).post('Q0OWN', 'take');
  const { lease } = station.engine.holdings;
  await until(() => lease?.current.kind === 'elsewhere');
  await station.app.noteAccount({ status: 'signed-in' } as AccountAnswer);
  await lease?.refresh();

  for (const install of backEnd.installs) install.account = null;
  await station.app.noteAccount({ status: 'signed-out' });
  await until(() => lease?.current.kind === 'free');
});

test('an emergency on a device whose links are down leaves the station to the one that can send for it', async () => {
  await start();
  await until(() => logged('sync').includes('live line: open'));
  await Promise.all([station.internet.stop(), station.radio.stop()]);
  await until(() => !station.engine.holdings.hub!.canTransmit());
  await createLeaseApi(backEnd.newInstall()).post('Q0OWN', 'take');
  await until(() => station.app.lease.kind === 'elsewhere');
  expect(await station.app.activateEmergency('help')).not.toBeNull();
  await station.app.refreshLease();
  await station.app.send('Q1ABC', 'I need help');
  expect(await station.app.messagesFor('direct:Q1ABC')).toMatchObject([{ origin: 'relay' }]);
});

const HEARD = 'Q1ABC>APRS,TCPIP*::Q0OWN    :welcome{1';

test.each([
  { onboardingCompleted: true, state: 'skip', texts: [] },
  { onboardingCompleted: false, state: 'done', texts: ['welcome'] },
] as const)(
  'a device that is set up (already: $onboardingCompleted) has the messages of the last days: $texts',
  async ({ onboardingCompleted, state, texts }) => {
    backEnd.forInstalls('/api/watch/history', () => ({
      status: 'ok',
      messages: [{ line: HEARD, at: Date.UTC(2025, 11, 31), acked: true }],
    }));
    await start({ onboardingCompleted });
    await station.shown();
    await expect.poll(() => station.app.historyState()).toBe(state);
    expect(await station.app.setHistoryWanted(false)).toBe(state);
    expect((await station.app.messagesFor('direct:Q1ABC')).map(({ text }) => text)).toEqual(texts);
  },
);

test('a message counts as delivered when its acknowledgement came before the server was there again', async () => {
  await start();
  await station.connected();
  await until(() => backEnd.to('/api/watch').length > 0);
  await time.advance(10_000);
  await station.app.send('Q1ABC', 'on my way');
  const messages = () => station.app.messagesFor('direct:Q1ABC');
  backEnd.acks = [{ from: 'Q0OWN', to: 'Q1ABC', id: (await messages())[0]!.wireId, at: time.now() }];
  await station.app.reconnect(IS_CHANNEL);
  await station.connected();
  await time.advance(5000);
  await expect.poll(messages).toMatchObject([{ state: 'acked', attempts: 1 }]);
});

test('what is deleted soon after a backup was merged stays deleted', async () => {
  await start();
  await until(() => station.app.syncStatus.kind === 'ok');
  await station.hearOnAir('Q1ABC>APRS::Q0OWN    :good morning{1');
  const messages = () => station.app.messagesFor('direct:Q1ABC');
  await time.advance(5000);
  await until(() => backEnd.to('/api/sync/messages').some(({ method }) => method !== 'GET'));
  await station.app.applyBackup(await station.app.exportBackup(), { mode: 'merge' });
  await time.advance(5000);
  await station.app.deleteMessage((await messages())[0]!.id);
  for (let minute = 0; minute < 6; minute++) await time.advance(60_000);
  expect(await messages()).toEqual([]);
});

test('a push wakes the station for what it is about', async () => {
  await start();
  await until(() => logged('sync').includes('live line: open') && backEnd.to('/api/watch/missed').length > 0);
  await createLeaseApi(backEnd.newInstall()).post('Q0OWN', 'take');
  await time.advance(60_000);
  backEnd.heard.push({ line: HEARD, at: time.now() });
  const message = { sender: 'Q1ABC', text: 'welcome' };
  for (const data of [
    { type: 'mail', thread: 'news' },
    { type: 'missed', ...message },
    { type: 'lease' },
    { type: 'message', ...message },
  ]) {
    await handlePush({ data }, NO_NOTIFICATIONS);
  }
  expect(logged('push')).toEqual([
    'mail: nothing collected (offline, unregistered or busy)',
    'missed: 1 messages filed from the server',
    'lease: not holding (held by install-2), 0 sent (0 retries due), 0 still queued',
    'records: records ok',
  ]);
});

test('nothing is told of mail from the makers that was read on another device meanwhile', async () => {
  const mail = (id: number) => ({ id, thread: 'support', body: `mail ${id}`, sentAt: time.now() });
  backEnd.reply('/api/mail/sync', { body: { messages: [mail(1), mail(2)], read: [1], scope: 'install' } });
  const told: string[] = [];
  const notifyInboundMessage = async ({ text }: { readonly text: string }) => void told.push(text);
  await start({}, { ...NO_NOTIFICATIONS, notifyInboundMessage });
  await until(() => told.includes('mail 2'));
  expect(told).toEqual(['mail 2']);
});
