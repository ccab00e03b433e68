import type { AppConfig, ConfigPatch } from '../../../config/app-config';
import type { SyncChoice, SyncChoices, SyncStatus } from '../../../engine/features/cloud';
import { asError } from '../../../foundation/as-error';
import { slices } from '../../../storage/slices';
import type { SyncRecord } from '../../../storage/sync/record-ledger';
import { CATEGORIES, STORED_KEYS } from './settings-catalogue';
import {
  afterPush,
  applyPull,
  buildPush,
  choiceFor,
  EMPTY_STATE,
  forAnotherAccount,
  noteStored,
  recordLocalChange,
  type SettingsSyncState,
  type StoredSettings,
  seedMissing,
  setChoice,
} from './settings-sync-state';
import type { SyncClient } from './sync-client';

export interface SettingsSyncerDeps extends SyncClient {
  readonly loadState: () => Promise<SettingsSyncState>;
  readonly saveState: (state: SettingsSyncState) => Promise<void>;
  readonly getConfig: () => AppConfig;
  readonly applyPatch: (patch: ConfigPatch) => Promise<void>;
  /** Settings that are stored apart from the configuration; null where there is none. */
  readonly readStored: (keys: readonly string[]) => Promise<StoredSettings>;
  readonly writeStored: (values: StoredSettings) => Promise<void>;
  readonly now: () => number;
  readonly onStatus: (status: SyncStatus) => void;
  readonly note: (text: string) => void;
}

const MAX_PAGES = 50;
const RECORDS_PER_PUSH = 200;

type Outcome = 'ok' | 'error' | 'signed-out';

/** Keeps the settings equal on all devices of an account. */
export class SettingsSyncer {
  current: SyncStatus = { kind: 'idle' };
  private readonly deps: SettingsSyncerDeps;
  /** It changes at any time, also while a round waits for an answer: every step makes the next one of the newest. */
  private state = EMPTY_STATE;
  private loading: Promise<void> | null = null;
  private running: Promise<SyncStatus> | null = null;
  private again = false;
  /** What the account turns out to hold while everything is fetched. Whatever it lacks is then offered. */
  private seeding: Set<string> | null = null;

  constructor(deps: SettingsSyncerDeps) {
    this.deps = deps;
  }

  /** Whether changes wait for the account. */
  get hasPending(): boolean {
    return this.state.dirty.length > 0;
  }

  /** While a round runs, this asks for another one after it. */
  syncNow(): Promise<SyncStatus> {
    this.again = this.running !== null;
    this.running ??= this.run();
    return this.running;
  }

  async noteChange(before: AppConfig, after: AppConfig): Promise<void> {
    await this.change((state) => recordLocalChange(state, before, after, this.deps.now()));
  }

  async choices(): Promise<SyncChoices> {
    await this.load();
    const chosen = CATEGORIES.filter(({ fixed }) => !fixed);
    return Object.fromEntries(chosen.map((category) => [category.id, choiceFor(this.state, category)]));
  }

  async setChoice(category: string, choice: SyncChoice): Promise<void> {
    if (await this.change((state) => setChoice(state, category, choice))) void this.syncNow();
  }

  async historyDays(): Promise<number | null> {
    await this.load();
    return this.state.messageHistoryDays;
  }

  async setHistoryDays(messageHistoryDays: number | null): Promise<void> {
    await this.change((state) => ({ ...state, messageHistoryDays }));
  }

  private async run(): Promise<SyncStatus> {
    try {
      do {
        this.again = false;
        await this.round();
      } while (this.again && this.current.kind === 'ok');
      return this.current;
    } finally {
      this.running = null;
    }
  }

  private async round(): Promise<void> {
    this.become({ kind: 'syncing' });
    const outcome = await this.exchange().catch((error: unknown): Outcome => {
      this.deps.note(asError(error).message);
      // What couldn't be written down hasn't happened: the next round goes on from what is stored.
      this.loading = null;
      return 'error';
    });
    this.become(outcome === 'signed-out' ? { kind: outcome } : { kind: outcome, at: this.deps.now() });
  }

  private async exchange(): Promise<Outcome> {
    const stored = await this.deps.readStored(STORED_KEYS);
    await this.change((state) => noteStored(state, stored, this.deps.now()));
    const pulled = await this.pullAll();
    return pulled === 'ok' ? this.pushAll() : pulled;
  }

  private async pullAll(): Promise<Outcome> {
    let pages = 0;
    let hasSwitched = false;
    let more = true;
    while (more && pages < MAX_PAGES) {
      const since = this.state.cursor;
      if (since === 0) this.seeding = new Set();
      const answer = await this.deps.pull(since);
      if (answer.status !== 'ok') return answer.status;
      pages++;

      const { items, cursor, account = null } = answer;
      const { account: before } = this.state;
      if (account !== null && account !== before) {
        await this.change((state) => (before === null ? { ...state, account } : forAnotherAccount(state, account)));
        if (before !== null) {
          // Or a back-end that names another account each time would be asked for ever.
          if (hasSwitched) return 'error';
          hasSwitched = true;
          pages = 0;
          continue;
        }
      }

      for (const { key } of items) this.seeding?.add(key);
      // A cursor that has gone back meanwhile stays there: the user wants to receive more, which needs every page again.
      await this.apply(items, this.state.cursor === since ? cursor : 0);
      more = answer.more || this.state.cursor < cursor;
    }
    return 'ok';
  }

  private async pushAll(): Promise<Outcome> {
    const stored = await this.deps.readStored(STORED_KEYS);
    const { seeding } = this;
    if (seeding) {
      this.seeding = null;
      this.state = seedMissing(this.state, seeding, stored);
      await this.save();
    }

    for (const records of slices(buildPush(this.state, this.deps.getConfig(), stored), RECORDS_PER_PUSH)) {
      const answer = await this.deps.push(records);
      if (answer.status !== 'ok') return answer.status;
      await this.apply(answer.conflicts, 0);
      const answered = new Set([...answer.stored, ...answer.conflicts.map(({ key }) => key)]);
      const settled = records.filter(({ key }) => answered.has(key));
      await this.change((state) => afterPush(state, settled));
    }
    return 'ok';
  }

  private async apply(records: readonly SyncRecord[], cursor: number): Promise<void> {
    const applied = applyPull(this.state, this.deps.getConfig(), records, cursor);
    this.state = applied.state;
    for (const text of applied.notes) this.deps.note(text);
    if (Object.keys(applied.patch).length > 0) await this.deps.applyPatch(applied.patch);
    if (Object.keys(applied.storedPatch).length > 0) await this.deps.writeStored(applied.storedPatch);
    await this.save();
  }

  /** False when nothing came of it. */
  private async change(next: (state: SettingsSyncState) => SettingsSyncState): Promise<boolean> {
    await this.load();
    const before = this.state;
    this.state = next(before);
    if (this.state === before) return false;
    await this.save();
    return true;
  }

  /** A station that ends while everything is fetched begins anew: it has forgotten what the account holds. */
  private save(): Promise<void> {
    return this.deps.saveState(this.seeding ? { ...this.state, cursor: 0 } : this.state);
  }

  private load(): Promise<void> {
    this.loading ??= this.deps.loadState().then((state) => {
      this.state = state;
    });
    return this.loading;
  }

  private become(status: SyncStatus): void {
    this.current = status;
    this.deps.onStatus(status);
  }
}
