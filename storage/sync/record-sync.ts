import { parseJson } from '../../foundation/json';
import type { BlockStore } from '../block-store';
import { rememberDeleted } from '../messages/deleted-messages';
import type { PinStore } from '../pin-store';
import type { SettingsStore } from '../settings-store';
import { slices } from '../slices';
import type { SqlDatabase } from '../sql';
import { numberOf, placeholders, queryNumber, textOf } from '../sql-values';
import { deleteThreadIfEmpty } from '../threads/thread-rows';
import { rebuildThreadCounters } from '../threads/thread-summary';
import { blockRules, type HeardElsewhere, pinRules, type RecordRules, RoundNews, threadRules } from './record-apply';
import {
  DELETED,
  DEVICE_COLLECTIONS,
  type DeviceCollection,
  hashOf,
  KEPT,
  RECORD_COLLECTIONS,
  type RecordCollection,
  RecordLedger,
  type SyncRecord,
} from './record-ledger';
import { messageRules } from './record-messages';
import { noteAll } from './record-seeds';
import { EMPTY_STATE, loadSyncState, type RecordSyncState, saveSyncState } from './record-sync-state';
import { clearOtherDevices, coverageRules, StatsRecords } from './record-tallies';

export interface RecordPage {
  readonly status: 'ok';
  readonly cursor: number;
  readonly more: boolean;
  readonly items: readonly SyncRecord[];
  readonly account?: string;
}

export interface RecordReceipt {
  readonly status: 'ok';
  /** The keys that the server stored. */
  readonly stored: readonly string[];
  /** What the server holds in place of records that were pushed. */
  readonly conflicts: readonly SyncRecord[];
}

/** Why a round got no answer that it could use. */
export type RecordRefusal = { readonly status: 'signed-out' | 'error' };

/** The way to the user's other devices: the cloud client, or in tests a server in memory. */
export interface RecordTransport {
  pull(collection: RecordCollection, cursor: number): Promise<RecordPage | RecordRefusal>;
  push(collection: RecordCollection, records: readonly SyncRecord[]): Promise<RecordReceipt | RecordRefusal>;
}

export interface RecordRoundOptions {
  readonly sends: (collection: RecordCollection) => boolean;
  readonly receives: (collection: RecordCollection) => boolean;
  /** Messages created before this time are not offered to the other devices; null offers all. */
  readonly historySince: number | null;
  readonly now: number;
  /** False for a round that only sends. */
  readonly pull?: boolean;
  readonly pushOnly?: readonly RecordCollection[];
}

export interface SyncRoundResult {
  readonly status: 'ok' | RecordRefusal['status'];
  /** Something changed on this device. */
  readonly applied: boolean;
  /** Another round is wanted at once. */
  readonly more: boolean;
  /** Unread messages that other devices received. */
  readonly arrived?: readonly string[];
  /** Relay requests of this device that another device carried out, with the message that replaced each. */
  readonly relayed?: readonly { readonly request: string; readonly sentAs: string }[];
  readonly heardElsewhere?: readonly HeardElsewhere[];
  /** Threads of which another device read messages. */
  readonly readElsewhere?: readonly string[];
  /** How many pieces of other devices' statistics came in. */
  readonly statsPieces?: number;
}

interface RecordSyncDeps {
  readonly db: SqlDatabase;
  readonly pins: PinStore;
  readonly blocks: BlockStore;
  readonly settings: SettingsStore;
  readonly installId: () => string;
  readonly deviceLabel: () => string | null;
}

/** A round ends after so many pages and pushes, and goes on with the next one. */
const MAX_PAGES = 200;
const MAX_PUSHES = 40;
const CHANGES_PER_PASS = 200;
const RECORDS_PER_PUSH = 200;
const MAX_CHARS_PER_PUSH = 4_000_000;
const MIN_CHARS_PER_PUSH = 30_000;
const CHARS_AROUND_RECORD = 64;
const MAX_VALUE_CHARS = 65_536;
const MAX_COVERAGE_CHARS = 524_288;
const KEYS_PER_QUERY = 500;
const RECORDS_PER_COMMIT = 50;

/** How a phase ended the round; null when the round goes on. */
type RoundEnd = Pick<SyncRoundResult, 'status' | 'more'> | null;

interface Round {
  readonly transport: RecordTransport;
  readonly options: RecordRoundOptions;
  readonly news: RoundNews;
  /** True once the memory of what was exchanged was thrown away under the round's feet. */
  readonly outdated: () => boolean;
  pushes: number;
  /** A collection has more pages than a round fetches. */
  isCutShort: boolean;
}

/** Through these a record is applied: to the database, or within a transaction that several records share. */
interface Books {
  readonly ledger: RecordLedger;
  readonly rules: RecordRules;
}

interface Outgoing {
  readonly record: SyncRecord;
  readonly localKey: string;
  readonly hash: string;
}

/**
 * Keeps the records of the user's devices the same. Triggers note what changes here; a round fetches what other
 * devices sent, and sends what was noted. A thing goes out only when its value differs from the one last exchanged,
 * which is what stops two devices from pushing the same record back and forth.
 *
 * The caller runs one round at a time.
 */
export class RecordSync {
  private readonly deps: RecordSyncDeps;
  private readonly ledger: RecordLedger;
  private readonly stats: StatsRecords;
  private readonly rules: Readonly<Record<RecordCollection, RecordRules>>;
  private resets = 0;
  /** Each push has only so much time: what a slow line doesn't carry in one piece goes in smaller ones from then on. */
  private charsPerPush = MAX_CHARS_PER_PUSH;

  constructor(deps: RecordSyncDeps) {
    const { db, installId } = deps;
    this.deps = deps;
    this.ledger = new RecordLedger(db);
    this.stats = new StatsRecords(db, installId);
    this.rules = {
      threads: threadRules(db),
      messages: messageRules(db, this.ledger, deps),
      pins: pinRules(db, deps.pins),
      blocks: blockRules(db, deps.blocks),
      coverage: coverageRules(db, installId),
      stats: this.stats,
    };
  }

  async round(transport: RecordTransport, options: RecordRoundOptions): Promise<SyncRoundResult> {
    const news = new RoundNews();
    const { resets } = this;
    const round: Round = {
      transport,
      options,
      news,
      outdated: () => this.resets !== resets,
      pushes: 0,
      isCutShort: false,
    };
    await this.prepare(options);
    const pullEnd = options.pull === false ? null : await this.pull(round);
    await this.tidyThreads(news);
    const end = pullEnd ?? (await this.push(round)) ?? { status: 'ok', more: round.isCutShort };
    await this.tidyThreads(news);
    return {
      ...end,
      applied: news.changed,
      ...(news.arrived.length > 0 && { arrived: news.arrived }),
      ...(news.relayed.length > 0 && { relayed: news.relayed }),
      ...(news.heardElsewhere.length > 0 && { heardElsewhere: news.heardElsewhere }),
      ...(news.readElsewhere.size > 0 && { readElsewhere: [...news.readElsewhere] }),
      ...(news.statsPieces > 0 && { statsPieces: news.statsPieces }),
    };
  }

  /** How many changes wait to be sent. */
  pendingCount(except: readonly RecordCollection[] = []): Promise<number> {
    return queryNumber(
      this.deps.db,
      `SELECT count(*) FROM sync_changes WHERE collection NOT IN (${placeholders(except.length)})`,
      except,
    );
  }

  /** Those of the given things that wait to be sent. */
  async pendingKeys(collection: RecordCollection, localKeys: readonly string[]): Promise<ReadonlySet<string>> {
    const pending = new Set<string>();
    for (const keys of slices(localKeys, KEYS_PER_QUERY)) {
      const rows = await this.deps.db.query(
        `SELECT key FROM sync_changes WHERE collection = ? AND key IN (${placeholders(keys.length)})`,
        [collection, ...keys],
      );
      for (const row of rows) pending.add(textOf(row.key));
    }
    return pending;
  }

  /** Forgets what was exchanged, so that everything is sent and fetched again. */
  reset(database: SqlDatabase = this.deps.db): Promise<void> {
    return database.transaction(async (transaction) => {
      const { account } = await loadSyncState(this.deps.settings.bound(transaction));
      await this.forget(transaction, account);
    });
  }

  /** Has the next round note everything that the collection holds for sending. */
  async reseed(collection: RecordCollection): Promise<void> {
    await this.changeState((state) => ({ ...state, seeded: { ...state.seeded, [collection]: false } }));
  }

  /** Makes each collection ready for what is to be sent and received now. */
  private prepare(options: RecordRoundOptions): Promise<void> {
    return this.deps.db.transaction(async (transaction) => {
      const settings = this.deps.settings.bound(transaction);
      const before = await loadSyncState(settings);
      const cursors = { ...before.cursors };
      const seeded = { ...before.seeded };
      const receiving = { ...before.receiving };
      for (const collection of RECORD_COLLECTIONS) {
        const receives = options.receives(collection);
        if (receives && !before.receiving[collection]) cursors[collection] = 0;
        if (!receives && before.receiving[collection] && isDeviceCollection(collection)) {
          await clearOtherDevices(transaction, collection, this.deps.installId());
        }
        receiving[collection] = receives;
        const sends = options.sends(collection);
        if (!sends) await transaction.execute('DELETE FROM sync_changes WHERE collection = ?', [collection]);
        else if (!before.seeded[collection]) {
          if (collection === 'stats') await this.stats.markStats(transaction, { all: true });
          else await noteAll(transaction, collection, options.historySince);
        }
        seeded[collection] = sends;
      }
      await saveSyncState(settings, { ...before, cursors, seeded, receiving });
    });
  }

  private async pull(round: Round): Promise<RoundEnd> {
    let { account, cursors } = await loadSyncState(this.deps.settings);
    for (const collection of RECORD_COLLECTIONS) {
      if (!round.options.receives(collection)) continue;
      let cursor = cursors[collection] ?? 0;
      for (let pages = 0, hasMore = true; hasMore; pages++) {
        if (pages === MAX_PAGES) {
          round.isCutShort = true;
          break;
        }
        const page = await round.transport.pull(collection, cursor);
        if (round.outdated()) return { status: 'ok', more: true };
        if (page.status !== 'ok') {
          if (canWait(collection, page)) break;
          return { status: page.status, more: false };
        }
        if (page.account !== undefined && page.account !== account) {
          if (account !== null) {
            await this.startOver(page.account);
            return { status: 'ok', more: true };
          }
          account = page.account;
        }
        await this.applyAll(collection, page.items, round.news);
        // Whoever stays at the same place would be asked for it again and again.
        hasMore = page.more && page.cursor !== cursor;
        cursor = page.cursor;
        await this.changeState((state) => ({
          ...state,
          account,
          cursors: { ...state.cursors, [collection]: cursor },
        }));
      }
    }
    return null;
  }

  private async push(round: Round): Promise<RoundEnd> {
    const { sends, pushOnly } = round.options;
    for (const collection of RECORD_COLLECTIONS) {
      if (!sends(collection) || pushOnly?.includes(collection) === false) continue;
      if (collection === 'stats') await this.stats.markStats(this.deps.db);
      for (;;) {
        if (round.pushes >= MAX_PUSHES) return { status: 'ok', more: true };
        const changes = await this.deps.db.query('SELECT key, n FROM sync_changes WHERE collection = ? LIMIT ?', [
          collection,
          CHANGES_PER_PASS,
        ]);
        const refusal = await this.pushChanges(
          round,
          collection,
          changes.map((row) => textOf(row.key)),
        );
        if (round.outdated()) return { status: 'ok', more: true };
        if (refusal) {
          if (canWait(collection, refusal)) break;
          return { status: refusal.status, more: false };
        }
        await this.deps.db.transaction(async (transaction) => {
          // What changed again meanwhile has counted on, and stays for the next pass.
          const done = 'DELETE FROM sync_changes WHERE collection = ? AND key = ? AND n = ?';
          for (const { key, n } of changes) await transaction.execute(done, [collection, textOf(key), numberOf(n)]);
        });
        if (changes.length < CHANGES_PER_PASS) break;
      }
    }
    return null;
  }

  /** Sends what became of the given things; answers why when that failed. */
  private async pushChanges(
    round: Round,
    collection: RecordCollection,
    localKeys: readonly string[],
  ): Promise<RecordRefusal | null> {
    const maxChars = collection === 'coverage' ? MAX_COVERAGE_CHARS : MAX_VALUE_CHARS;
    const live: Outgoing[] = [];
    const deletions: Outgoing[] = [];
    for (const localKey of localKeys) {
      for (const outgoing of await this.outgoing(collection, localKey, round.options.now)) {
        if (outgoing.record.deleted) deletions.push(outgoing);
        else if ((outgoing.record.value?.length ?? 0) <= maxChars) live.push(outgoing);
      }
    }
    for (const batch of chunked([...live, ...deletions], this.charsPerPush)) {
      const records = batch.map(({ record }) => record);
      const receipt = await round.transport.push(collection, records);
      round.pushes++;
      if (receipt.status === 'error') this.charsPerPush = Math.max(MIN_CHARS_PER_PUSH, this.charsPerPush / 8);
      if (round.outdated()) return null;
      if (receipt.status !== 'ok') return receipt;
      const stored = new Set(receipt.stored);
      await this.deps.db.transaction(async (transaction) => {
        const ledger = new RecordLedger(transaction);
        for (const { record, localKey, hash } of batch) {
          const { key, version } = record;
          if (stored.has(key)) await ledger.remember(collection, { key, localKey, version, hash });
        }
      });
      await this.applyAll(collection, receipt.conflicts, round.news);
    }
    return null;
  }

  /** The records to send for one thing that changed: none when the others have it as it is. */
  private async outgoing(collection: RecordCollection, localKey: string, now: number): Promise<Outgoing[]> {
    const current = await this.rules[collection].currentValue(localKey);
    const exchanged = await this.ledger.recordsOf(collection, localKey);
    const versionAfter = (known: number) => Math.max(now, known + 1);
    if (current === null) {
      return exchanged
        .filter(({ hash }) => hash !== DELETED)
        .map(({ key, version }) => ({
          record: { key, version: versionAfter(version), deleted: true, value: '' },
          localKey,
          hash: DELETED,
        }));
    }
    const key = this.keyFor(collection, localKey);
    const known = exchanged.find((record) => record.key === key) ?? (await this.ledger.recordFor(collection, key));
    // A message whose record was deleted is gone for the other devices, whatever this one still does with it.
    if (collection === 'messages' && known?.hash === DELETED) return [];
    const value = JSON.stringify(current);
    const hash = (collection === 'stats' && this.stats.fingerprintOf(localKey)) || hashOf(value);
    if (known?.hash === hash) return [];
    return [{ record: { key, version: versionAfter(known?.version ?? 0), deleted: false, value }, localKey, hash }];
  }

  private async applyAll(collection: RecordCollection, records: readonly SyncRecord[], news: RoundNews): Promise<void> {
    const { db } = this.deps;
    if (collection !== 'threads' && collection !== 'messages') {
      const books = { ledger: this.ledger, rules: this.rules[collection] };
      for (const record of records) await this.apply(books, collection, record, news);
      return;
    }
    // A new device may be sent tens of thousands of them, and in a browser every commit takes a tenth of a second.
    for (const together of slices(records, RECORDS_PER_COMMIT)) {
      await db.transaction(async (transaction) => {
        const ledger = new RecordLedger(transaction);
        const rules =
          collection === 'threads' ? threadRules(transaction) : messageRules(transaction, ledger, this.deps);
        for (const record of together) await this.apply({ ledger, rules }, collection, record, news);
        await rememberDeleted(transaction, news.deleted.splice(0));
      });
    }
  }

  /** Applies one record from another device, unless this one has seen it or a newer one. */
  private async apply(books: Books, collection: RecordCollection, record: SyncRecord, news: RoundNews): Promise<void> {
    const { ledger, rules } = books;
    const { key, version } = record;
    const known = await ledger.recordFor(collection, key);
    if (known && version <= known.version) return;
    if (record.deleted) {
      await this.applyDeletion(books, collection, record, news);
      return;
    }
    const value = parseValue(record.value);
    const applied = value && (await rules.apply({ key, value, known }, news));
    if (!applied) return;
    const { changed, localKey = key, hash = hashOf(record.value ?? '') } = applied;
    await ledger.remember(collection, { key, localKey, version, hash });
    news.changed ||= changed;
    if (collection === 'stats' && changed) news.statsPieces++;
  }

  private async applyDeletion(
    { ledger, rules }: Books,
    collection: RecordCollection,
    record: SyncRecord,
    news: RoundNews,
  ): Promise<void> {
    const { key, version } = record;
    const known = await ledger.recordFor(collection, key);
    const localKey = known?.localKey ?? key;
    // A deletion takes only what went through sync: the copy that this device has always had for itself stays.
    const exchanged = known !== undefined && known.hash !== KEPT;
    if (!exchanged && !isDeviceCollection(collection) && (await rules.currentValue(localKey)) !== null) {
      await ledger.remember(collection, { key, localKey, version, hash: KEPT });
      return;
    }
    if (await rules.remove({ key, localKey }, news)) news.changed = true;
    await ledger.remember(collection, { key, localKey, version, hash: DELETED });
  }

  /** Lets the touched threads follow their messages; one that was deleted elsewhere goes with its last message. */
  private async tidyThreads(news: RoundNews): Promise<void> {
    if (news.touchedThreads.size === 0) return;
    for (const threadId of news.touchedThreads) {
      const record = await this.ledger.recordFor('threads', threadId);
      if (record?.hash === DELETED && (await deleteThreadIfEmpty(this.deps.db, threadId))) news.changed = true;
    }
    news.touchedThreads.clear();
    await rebuildThreadCounters(this.deps.db);
  }

  /** Another account has other devices: nothing that was exchanged before counts for them. */
  private startOver(account: string): Promise<void> {
    return this.deps.db.transaction(async (transaction) => {
      for (const collection of DEVICE_COLLECTIONS) {
        await clearOtherDevices(transaction, collection, this.deps.installId());
      }
      await this.forget(transaction, account);
    });
  }

  private async forget(transaction: SqlDatabase, account: string | null): Promise<void> {
    this.resets++;
    await transaction.execute('DELETE FROM sync_records');
    await transaction.execute('DELETE FROM sync_changes');
    await saveSyncState(this.deps.settings.bound(transaction), { ...EMPTY_STATE, account });
  }

  /** The record key of something of this device's own. */
  private keyFor(collection: RecordCollection, localKey: string): string {
    return isDeviceCollection(collection) ? `${this.deps.installId()}/${localKey}` : localKey;
  }

  private changeState(change: (state: RecordSyncState) => RecordSyncState): Promise<void> {
    return this.deps.db.transaction(async (transaction) => {
      const settings = this.deps.settings.bound(transaction);
      await saveSyncState(settings, change(await loadSyncState(settings)));
    });
  }
}

/** Statistics are worth no failed round: they go with a later one. */
function canWait(collection: RecordCollection, refusal: RecordRefusal): boolean {
  return collection === 'stats' && refusal.status === 'error';
}

function isDeviceCollection(collection: RecordCollection): collection is DeviceCollection {
  return (DEVICE_COLLECTIONS as readonly RecordCollection[]).includes(collection);
}

function* chunked(entries: readonly Outgoing[], maxChars: number): Generator<readonly Outgoing[]> {
  let batch: Outgoing[] = [];
  let chars = 0;
  for (const entry of entries) {
    const { key, value } = entry.record;
    const size = key.length + (value?.length ?? 0) + CHARS_AROUND_RECORD;
    if (batch.length > 0 && (batch.length >= RECORDS_PER_PUSH || chars + size > maxChars)) {
      yield batch;
      batch = [];
      chars = 0;
    }
    batch.push(entry);
    chars += size;
  }
  if (batch.length > 0) yield batch;
}

/** A tile of coverage is a list, every other value has members with names. */
function parseValue(text: string | null): Readonly<Record<string, unknown>> | null {
  const value = parseJson(text ?? '');
  return typeof value === 'object' ? (value as Readonly<Record<string, unknown>> | null) : null;
}
