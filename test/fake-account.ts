/*
 * Lets several devices in one process share an account without a network. A station works through
 * a device's `cloud`, whose parts read and write fields of that device and, for records and the
 * lease, the shared account. News travels by `tellOthers`, which calls `onChanged` on the lines of
 * the other devices, so a device hears nothing before its live sync has started or after it has
 * stopped. A test can steer outcomes by setting fields such as `missed`, `settings` and `holder`.
 */
import type {
  CloudFeature,
  LeaseStatus,
  LiveSync,
  LiveSyncDeps,
  MissedMessagesDeps,
  PushWakeKind,
  RecordSyncer,
  RecordSyncerDeps,
  SettingsSyncerDeps,
  StationLease,
  StationLeaseDeps,
  StationReport,
  SyncStatus,
} from '../engine/features/cloud';
import type { HistoryEntry, MissedMessage } from '../messaging/messaging-types';
import { RecordServer } from './record-server';

/** A user's account at the back-end, in memory: what its devices share, and which of them is on the air. */
export class FakeAccount {
  readonly records = new RecordServer();
  holder: FakeDevice | null = null;
  /** What the device on the air last told of itself. */
  report: StationReport | null = null;
  private readonly devices: FakeDevice[] = [];

  device(name: string): FakeDevice {
    const device = new FakeDevice(this, name);
    this.devices.push(device);
    return device;
  }

  /** Tells the other devices that something has changed. */
  tellOthers(of: FakeDevice, collection: string): void {
    for (const device of this.devices) if (device !== of) device.line?.onChanged(collection);
  }
}

/** One device of the account, by the clients that its station builds. */
export class FakeDevice {
  readonly name: string;
  /** What the back-end heard for the station while it was away. */
  missed: readonly MissedMessage[] = [];
  history: readonly HistoryEntry[] = [];
  readonly registrations: (readonly string[])[] = [];
  /** How the next settings syncs end. */
  settings: SyncStatus['kind'] = 'ok';
  settingsDeps: SettingsSyncerDeps | null = null;
  settingsSyncs = 0;
  line: LiveSyncDeps | null = null;
  wake: ((kind: PushWakeKind) => Promise<void>) | null = null;
  asksForBeacon = false;
  private readonly account: FakeAccount;

  constructor(account: FakeAccount, name: string) {
    this.account = account;
    this.name = name;
  }

  /**
   * These functions are built before the constructor body has set `account` and `name`. That works
   * because they read both when they are called; read directly in this literal, either would be
   * undefined.
   */
  readonly cloud: CloudFeature = {
    installIdentity: () => ({
      async load() {},
      installId: this.name,
      registered: true,
      ensure: async () => ({ installId: this.name }),
      authHeaders: () => ({ authorization: `Bearer ${this.name}` }),
      verify: async () => true,
    }),
    loadAccount: async () => ({
      status: 'signed-in',
      account: { id: '1', email: 'op@example.org', hasPassword: true, twoFactor: false, createdAt: '2026-01-01' },
      recentAuth: true,
      devices: [{ id: '1', name: this.name, platform: 'web', appVersion: null, lastSeenAt: null, current: true }],
    }),
    deviceLabelFor: (name, platform) => name ?? platform,
    settingsSyncer: (deps) => {
      this.settingsDeps = deps;
      return {
        syncNow: async () => {
          this.settingsSyncs++;
          const status = { kind: this.settings, at: deps.now() } as SyncStatus;
          deps.onStatus(status);
          return status;
        },
        async noteChange() {},
        choices: async () => ({}),
        async setChoice() {},
        historyDays: async () => null,
        async setHistoryDays() {},
      };
    },
    recordTransport: () => this.account.records,
    recordSyncer: (deps) => this.recordSyncer(deps),
    sendsCollection: () => true,
    noteReadHere() {},
    missedMessages: (deps) => ({
      register: async (calls) => {
        this.registrations.push(calls);
        return true;
      },
      catchUp: (options) => this.fileMissed(deps, options?.announce ?? false),
      catchUpIfStale: async () => 0,
      history: async () => this.history,
      async setListening() {},
      acksFor: async () => [],
      noteHave() {},
    }),
    watchedCalls: ({ missedMessages, callsign }) => (missedMessages ? [callsign] : []),
    quietList: (_threads, blocked) => blocked,
    liveSync: (deps): LiveSync => ({
      start: () => {
        this.line = deps;
      },
      stop: () => {
        this.line = null;
      },
      restart() {},
    }),
    pushRegistration: () => ({ async update() {}, stop() {} }),
    setPushWakeHandler: (handler) => {
      this.wake = handler;
    },
    stationLease: (deps) => new FakeLease(this.account, this, deps),
    // Leaves the time out of the key, so two reports that differ in `at` alone, say 1000 and 2000,
    // get the same key.
    reportKey: ({ at: _, ...report }) => JSON.stringify(report),
  };

  private async fileMissed(deps: MissedMessagesDeps, announce: boolean): Promise<number> {
    const { missed } = this;
    // Emptied before `file` is called, so a second catch-up that starts while the first is still
    // filing finds nothing and returns 0 instead of filing the same messages twice.
    this.missed = [];
    return missed.length === 0 ? 0 : deps.file(missed, { announce });
  }

  private recordSyncer(deps: RecordSyncerDeps): RecordSyncer {
    let last: Promise<unknown> = Promise.resolve();
    const exchange = async () => {
      // The count from before the first round. If it was 4 and is 6 at the end, the other devices
      // are told; if it is still 4, they are not.
      const { pushed } = this.account.records;
      let more = true;
      while (more) {
        const result = await deps.round({
          sends: () => true,
          receives: () => true,
          historySince: null,
          now: deps.now(),
        });
        if (result.applied) deps.onApplied(result.arrived ?? []);
        if (result.heardElsewhere) deps.onHeardElsewhere(result.heardElsewhere);
        if (result.readElsewhere) deps.onReadElsewhere(result.readElsewhere);
        if (result.relayed) deps.onRelayed(result.relayed);
        more = result.more;
      }
      deps.onSynced({ messages: true });
      if (this.account.records.pushed > pushed) this.account.tellOthers(this, 'messages');
      return 'ok' as const;
    };
    const syncNow = () => {
      const run = last.then(exchange);
      // `last` is the end of a queue, so exchanges of one syncer don't overlap. It swallows the
      // error of a failed exchange to let the next one start; the caller still gets the rejection
      // from `run`.
      last = run.catch(() => undefined);
      return run;
    };
    return { syncNow, sendSoon: () => void syncNow() };
  }
}

/** Whoever asks first and can transmit is on the air, until another device takes over. */
class FakeLease implements StationLease {
  current: LeaseStatus = { kind: 'free' };
  private readonly account: FakeAccount;
  private readonly device: FakeDevice;
  private readonly deps: StationLeaseDeps;

  constructor(account: FakeAccount, device: FakeDevice, deps: StationLeaseDeps) {
    this.account = account;
    this.device = device;
    this.deps = deps;
  }

  /**
   * Claims a free lease if this station can transmit, then derives the rest from who holds it now.
   * With A holding and B asking, `??=` changes nothing: B gets slot 1 and the status `elsewhere`,
   * A gets slot 0 and `here`. Without a station the status is `free` even for the holder.
   */
  async refresh(): Promise<void> {
    const { account, device, deps } = this;
    const station = deps.station();
    if (deps.canTransmit()) account.holder ??= device;
    deps.onAnswer(deps.canTransmit() ? 'hold' : 'get', 'ok');
    const { holder } = account;
    await deps.setSlot(holder === device ? 0 : 1);
    if (station === null || holder === null) this.become({ kind: 'free' });
    else if (holder === device) this.become({ kind: 'here', station });
    else this.become(this.elsewhere(station, holder));
    if (holder === device && device.asksForBeacon) {
      // Cleared before the callback, so a refresh started from within it doesn't ask for the same
      // beacon again.
      device.asksForBeacon = false;
      deps.onBeaconRequested();
    }
  }

  refreshIfDue(): Promise<void> {
    return this.refresh();
  }

  async takeOver(): Promise<boolean> {
    // Set before the refresh, whose `??=` then keeps it, so this device becomes the holder even if
    // it can't transmit. The others are told last, when the new holder is in place.
    this.account.holder = this.device;
    await this.refresh();
    this.account.tellOthers(this.device, 'lease');
    return true;
  }

  async requestBeacon(): Promise<'asked' | 'nobody'> {
    const { holder } = this.account;
    if (!holder) return 'nobody';
    // The request waits as a flag until the holder's next refresh. `tellOthers` leaves out the
    // asking device, so a holder that asks itself gets no notice.
    holder.asksForBeacon = true;
    this.account.tellOthers(this.device, 'lease');
    return 'asked';
  }

  async report(): Promise<void> {
    this.account.report = this.deps.report();
  }

  async release(): Promise<void> {
    // Another device may have taken over by now, and its hold must survive this release.
    if (this.account.holder === this.device) this.account.holder = null;
  }

  emergency(): void {
    this.account.holder = this.device;
  }

  private elsewhere(station: string, { name }: FakeDevice): LeaseStatus {
    // The time is part of the status, so once the clock has moved on, a refresh reports
    // `elsewhere` anew, while an unchanged `free` or `here` stays quiet in `become`.
    const confirmedAt = this.deps.now();
    const { report } = this.account;
    return { kind: 'elsewhere', station, holderName: name, confirmedAt, seenAt: null, holderHasRf: true, report };
  }

  private become(status: LeaseStatus): void {
    const isNew = JSON.stringify(status) !== JSON.stringify(this.current);
    this.current = status;
    if (isNew) this.deps.onStatus(status);
  }
}
