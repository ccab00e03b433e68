import { afterEach, beforeEach, expect, test } from 'vitest';
import { type AppConfig, type ConfigPatch, DEFAULT_CONFIG } from '../../../config/app-config';
import type { SyncStatus } from '../../../engine/features/cloud';
import { defaultChannel, defaultChannels } from '../../../links/channels/channel';
import type { SyncRecord } from '../../../storage/sync/record-ledger';
import { FakeCloud } from '../../../test/fake-cloud';
import { RecordServer } from '../../../test/record-server';
import { defaultBeaconProfile } from '../../beacon/beacon-profile';
import { SettingsSyncer, type SettingsSyncerDeps } from './settings-sync';
import { EMPTY_STATE, type SettingsSyncState } from './settings-sync-state';
import { createSyncClient, type SyncPullAnswer } from './sync-client';

const SETTINGS = '/api/sync/settings';
/**
 * A device's store uses this bare key, while the record that carries the setting puts `setting.`
 * before it, as the full-disk test does.
 */
const SERVICES = 'services.overrides';

let cloud: FakeCloud;
let account: RecordServer;
/**
 * One clock for all devices, moved by hand. It advances in Device.change, so changes on different
 * devices have a definite order: the first is stamped 1001, the next 1002.
 */
let now: number;
beforeEach(async () => {
  now = 1000;
  account = new RecordServer();
  cloud = new FakeCloud();
  cloud.account = account;
  await cloud.start();
});
afterEach(() => cloud.stop());

/** What a station holds of its settings. */
class Device {
  config: AppConfig = DEFAULT_CONFIG;
  stored: Record<string, string | null> = {};
  /**
   * Plays the disk: it outlives the syncer, which works on a copy of its own in memory and meets
   * this one when it loads or saves.
   */
  state: SettingsSyncState = EMPTY_STATE;
  isDiskFull = false;
  readonly notes: string[] = [];
  readonly statuses: SyncStatus['kind'][] = [];
  syncer: SettingsSyncer;
  private readonly deps: SettingsSyncerDeps;

  /**
   * Whatever `way` holds is spread last and so replaces the defaults, including the client's pull
   * and push.
   */
  constructor(way: Partial<SettingsSyncerDeps> = {}) {
    this.deps = {
      ...createSyncClient(cloud.newInstall()),
      loadState: async () => this.state,
      saveState: async (state) => {
        this.state = state;
      },
      // The config is read at the moment of the call, so a round sees what a test has changed
      // while it was running.
      getConfig: () => this.config,
      applyPatch: async (patch) => {
        this.config = { ...this.config, ...patch };
      },
      // A key that isn't stored has to come back as null, not be left out, because that is how a
      // removed setting is told to the syncer.
      readStored: async (keys) => Object.fromEntries(keys.map((key) => [key, this.stored[key] ?? null])),
      writeStored: async (values) => {
        if (this.isDiskFull) throw new Error('the disk is full');
        this.stored = { ...this.stored, ...values };
      },
      now: () => now,
      onStatus: ({ kind }) => this.statuses.push(kind),
      note: (text) => this.notes.push(text),
      ...way,
    };
    this.syncer = new SettingsSyncer(this.deps);
  }

  /** The user changes something. */
  async change(patch: ConfigPatch): Promise<void> {
    const before = this.config;
    this.config = { ...before, ...patch };
    now++;
    await this.syncer.noteChange(before, this.config);
  }

  restart(): void {
    // The new syncer gets the same deps but none of the old one's memory, so it knows just what
    // was saved to `state`.
    this.syncer = new SettingsSyncer(this.deps);
  }
}

test('what is changed on one device holds on the other, and each keeps its own callsign', async () => {
  const home = new Device();
  home.stored[SERVICES] = 'mine';
  await home.change({ callsign: 'Q0OWN', units: 'metric', emergencyText: 'Help' });
  expect(home.syncer.hasPending).toBe(true);
  expect(await home.syncer.syncNow()).toEqual({ kind: 'ok', at: now });
  expect([home.syncer.hasPending, home.statuses]).toEqual([false, ['syncing', 'ok']]);

  const phone = new Device();
  // Set directly instead of through change(), so the syncer isn't told and the callsign counts as
  // what the device had from the start.
  phone.config = { ...DEFAULT_CONFIG, callsign: 'Q0OWN-7' };
  await phone.syncer.syncNow();
  expect(phone.config).toEqual({ ...home.config, callsign: 'Q0OWN-7' });
  expect(phone.stored).toEqual({ [SERVICES]: 'mine' });

  // Nobody reports this removal. The round finds it by itself, as it reads the stored keys before
  // it pulls, and it reaches home as an explicit null.
  phone.stored = {};
  await phone.change({ emergencyText: 'Engine trouble' });
  await phone.syncer.syncNow();
  await home.syncer.syncNow();
  expect([home.config.emergencyText, home.stored]).toEqual(['Engine trouble', { [SERVICES]: null }]);

  // Nobody sends anything again.
  const { pushed } = account;
  // By now both devices agree. If a received value were taken for a local change, these rounds
  // would send it back and raise the count.
  for (const device of [home, phone, home]) await device.syncer.syncNow();
  expect(account.pushed).toBe(pushed);
});

test('a device that takes another one’s place sends over the same links, though they come last', async () => {
  const home = new Device();
  const radio = { ...defaultChannel('network'), id: 'radio' };
  await home.change({ channels: [radio], messageSendVia: ['radio'] });
  await home.syncer.syncNow();
  // The rename sends the channels a second time, which puts them behind the messageSendVia that
  // names them. The phone thus learns of the link before it has the radio.
  await home.change({ channels: [{ ...radio, name: 'Handheld' }] });
  await home.syncer.syncNow();

  const phone = new Device();
  // setChoice starts a round without waiting for it. The syncNow that follows joins that round or
  // begins one, so the expectations see a settled device.
  await phone.syncer.setChoice('radios', { send: true, receive: true });
  await phone.syncer.syncNow();
  expect(phone.config.channels).toEqual(home.config.channels);
  expect(phone.config.messageSendVia).toEqual(['radio']);
});

test('two devices with radios of their own share their beacons, and each sends them where it did before', async () => {
  const [home, phone] = [new Device(), new Device()];
  const station = defaultBeaconProfile(DEFAULT_CONFIG);
  const relay = { ...station, id: 'beacon-2', name: 'Relay', comment: 'ch-2' };
  // One text for each beacon, its link ids joined by commas; a beacon without links gives ''.
  const over = (device: Device) => device.config.beacons.map(({ sendVia }) => sendVia.join());
  for (const device of [home, phone]) {
    // Both radios have the id 'ch-2' but are different radios, and radios aren't shared here. A
    // link id taken over as it stands would therefore point at the wrong one.
    const radio = { ...defaultChannel('network'), id: 'ch-2', name: device === home ? 'Shack' : 'Handheld' };
    device.config = { ...DEFAULT_CONFIG, channels: [...defaultChannels(), radio], beacons: [station] };
    await device.syncer.setChoice('beacons', { send: true, receive: true });
  }
  await home.change({ beacons: [station, relay].map((beacon) => ({ ...beacon, sendVia: ['ch-2'] })) });
  for (const device of [home, phone]) await device.syncer.syncNow();
  // The first beacon was already on the phone and keeps its own empty list. The second is new
  // there, so its link is marked as belonging elsewhere. Its comment has the same text, 'ch-2',
  // and must stay untouched.
  expect(over(phone)).toEqual(['', 'elsewhere:ch-2']);
  expect(phone.config.beacons[1]?.comment).toBe('ch-2');

  await phone.change({ beacons: phone.config.beacons.map((beacon) => ({ ...beacon, comment: 'On the hill' })) });
  // The phone goes first, so that one round each is enough. Home takes the new comments but keeps
  // 'ch-2' on both beacons: neither the phone's empty list nor its mark may come back.
  for (const device of [phone, home]) await device.syncer.syncNow();
  expect(home.config.beacons[1]?.comment).toBe('On the hill');
  expect(over(home)).toEqual(['ch-2', 'ch-2']);
});

test('a change while a round is under way isn’t lost, nor is the wish to receive more', async () => {
  const home = new Device();
  await home.change({ callsign: 'Q0OWN', emergencyText: 'one' });
  await home.syncer.syncNow();
  await home.change({ emergencyText: 'two' });
  account.onPush = async () => {
    // The hook removes itself first, or the push of the next round would change the text once
    // more.
    account.onPush = undefined;
    await home.change({ emergencyText: 'three' });
  };
  await home.syncer.syncNow();
  // The round settled 'two', which it had sent. 'three' came while the answer was outstanding and
  // must still wait, or it would never leave the device.
  expect(home.syncer.hasPending).toBe(true);
  await home.syncer.syncNow();

  const phone = new Device();
  await phone.syncer.syncNow();
  expect([phone.config.emergencyText, phone.config.callsign]).toEqual(['three', '']);
  await home.change({ emergencyText: 'four' });
  await home.syncer.syncNow();
  let hasChosen = false;
  cloud.forInstalls(SETTINGS, async ({ account: own }, { query }) => {
    // The choice is made while the round waits for this very answer. setChoice returns once the
    // choice is saved; if it waited for a whole round, the two would wait for each other.
    if (!hasChosen) await phone.syncer.setChoice('station', { send: false, receive: true });
    hasChosen = true;
    // A request without `since` is a push, and it is told that nothing was stored. The new choice
    // set the cursor back, so the round asks again from the start and finds the callsign, which it
    // had passed over before.
    return query.since === undefined ? { status: 'ok', stored: [] } : own?.pull('settings', Number(query.since));
  });
  await phone.syncer.syncNow();
  expect([phone.config.emergencyText, phone.config.callsign]).toEqual(['four', 'Q0OWN']);
});

test('a device that ends in the middle of its first fetch still offers what the account lacks', async () => {
  const home = new Device();
  await home.syncer.setChoice('services', { send: false, receive: true });
  // Home has now fetched everything but may not send its services, so the account holds nothing
  // for them until the phone offers its own.
  await home.syncer.syncNow();

  const phone = new Device();
  phone.stored[SERVICES] = 'mine';
  // Just the fetch from 0 is answered. Whatever the phone asks next, be it a further page or the
  // push, fails.
  cloud.forInstalls(SETTINGS, async ({ account: own }, { query }) =>
    query.since === '0' ? own?.pull('settings', 0) : { status: 'error' },
  );
  expect(await phone.syncer.syncNow()).toMatchObject({ kind: 'error' });
  // What the first round learned about the account's contents has to survive in the saved state or
  // be fetched again.
  phone.restart();
  cloud.forInstalls(SETTINGS, ({ account: own }, { query, body }) =>
    body === null
      ? own?.pull('settings', Number(query.since))
      : own?.push('settings', (body as { items: SyncRecord[] }).items),
  );
  await phone.syncer.syncNow();
  await home.syncer.syncNow();
  expect(home.stored).toEqual({ [SERVICES]: 'mine' });
});

test('of two devices that changed the same, the later one is right, and a refused value isn’t sent for ever', async () => {
  const [home, phone] = [new Device(), new Device()];
  // Both fetch first, so that what follows is a contest between two changes and not a first fetch.
  for (const device of [home, phone]) await device.syncer.syncNow();
  await home.change({ emergencyText: 'earlier', callsign: 'Q1OLD' });
  await phone.change({ emergencyText: 'later', callsign: 'Q2NEW' });
  // Home has fetched everything when the phone sends, and is refused.
  account.onPush = async () => {
    // Cleared before the phone syncs, because the phone's own push would otherwise run the hook
    // again.
    account.onPush = undefined;
    await phone.syncer.syncNow();
  };
  await home.syncer.syncNow();
  // The change from 1002 beats the one from 1001. The callsign was refused as well, but home
  // doesn't take over another device's, so it keeps its own and yet stops offering it.
  expect([home.config.emergencyText, home.config.callsign]).toEqual(['later', 'Q1OLD']);
  expect(home.syncer.hasPending).toBe(false);
});

/**
 * The account name matters: a pull that names another account than the one before makes the syncer
 * start over.
 */
const page = (cursor: number, items: readonly SyncRecord[] = [], more = false, name = 'A'): SyncPullAnswer => {
  return { status: 'ok', cursor, more, items, account: name };
};
const setting = (key: string, value: string, version = 9) => ({ key, version, deleted: false, value });

/** A device whose pulls are answered in turn; the last answer stays. */
function answered(...answers: readonly SyncPullAnswer[]) {
  const left = [...answers];
  const asked: number[] = [];
  const sent: string[] = [];
  const device = new Device({
    async pull(since) {
      asked.push(since);
      return left.length > 1 ? left.shift()! : left[0]!;
    },
    async push(items) {
      sent.push(...items.map(({ key }) => key));
      return { status: 'ok', stored: items.map(({ key }) => key), conflicts: [] };
    },
  });
  return { device, asked, sent };
}

test('a device offers what the account lacks, also when its first round was cut short', async () => {
  const first = page(4, [setting('config.units', '"metric"')], true);
  const { device, asked, sent } = answered(first, { status: 'error' }, page(7, [setting('config.haptics', 'false')]));
  expect(await device.syncer.syncNow()).toEqual({ kind: 'error', at: now });
  expect(sent).toEqual([]);
  await device.syncer.syncNow();
  // The second round goes on from cursor 4 and still remembers that the first page held the units.
  // Without that memory it would offer them although the account has them.
  expect(asked).toEqual([0, 4, 4]);
  expect(sent).toContain('config.callsign');
  expect(sent).not.toContain('config.units');
});

test('another account starts anew, with the choices of this device', async () => {
  const { device, asked } = answered(page(5), page(9, [setting('config.units', '"metric"')], false, 'B'));
  await device.syncer.syncNow();
  await device.syncer.setHistoryDays(30);
  // The version noted under A, 50, is higher than B's 9, yet B's value must be applied. The
  // restart is needed because the running syncer would go on with its own copy and overwrite this
  // one.
  device.state = { ...device.state, versions: { units: 50 }, choices: { station: { send: false, receive: false } } };
  device.restart();
  await device.syncer.syncNow();
  // The 5 is asked before the answer reveals account B. That page is dropped and everything is
  // fetched from 0.
  expect(asked).toEqual([0, 5, 0]);
  expect(device.config.units).toBe('metric');
  expect(device.state).toMatchObject({ account: 'B', cursor: 9, messageHistoryDays: 30 });
  expect(await device.syncer.choices()).toMatchObject({ station: { send: false }, general: { send: true } });
});

test('a round takes fifty pages, and the next one the rest', async () => {
  // Cursors run from 1 to 60, and the last page alone says that nothing follows.
  const pages = Array.from({ length: 60 }, (_, n) => page(n + 1, [], n < 59));
  const { device, asked } = answered(...pages);
  expect((await device.syncer.syncNow()).kind).toBe('ok');
  // The limit ends the round without an error, and the saved cursor lets the next one fetch the
  // remaining ten.
  expect(asked).toHaveLength(50);
  await device.syncer.syncNow();
  expect([asked.length, device.state.cursor]).toEqual([60, 60]);
});

test('any number of wishes during a round make one more, unless it fails', async () => {
  const { device, asked } = answered(page(1), page(1), { status: 'signed-out' });
  // Of four calls, the first starts a round and the others ask for one more between them: two
  // pulls. The second time the first round, pull three, ends signed out, so the extra one is
  // dropped.
  for (const pulls of [2, 3]) {
    const rounds = [1, 2, 3, 4].map(() => device.syncer.syncNow());
    expect(new Set(await Promise.all(rounds)).size).toBe(1);
    expect(asked).toHaveLength(pulls);
  }
  expect(device.syncer.current).toEqual({ kind: 'signed-out' });
});

test('what a full disk kept out comes again', async () => {
  const { device } = answered(page(3, [setting(`setting.${SERVICES}`, 'theirs')]));
  device.stored = { [SERVICES]: 'mine' };
  device.isDiskFull = true;
  expect((await device.syncer.syncNow()).kind).toBe('error');
  expect(device.notes).toEqual(['the disk is full']);
  // The write threw before the state was saved, though the cursor in memory had already moved to
  // 3. The next round loads the saved state again, so the same page is fetched and applied.
  device.isDiskFull = false;
  await device.syncer.syncNow();
  expect(device.stored).toEqual({ [SERVICES]: 'theirs' });
});
