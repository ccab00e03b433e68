import type { SqlDatabase, SqlRow } from '../sql';
import { numberOf, queryOne, textOf } from '../sql-values';

/** What the user's devices keep the same, in the order in which a round handles it. */
export const RECORD_COLLECTIONS = ['threads', 'messages', 'pins', 'blocks', 'coverage', 'stats'] as const;
export type RecordCollection = (typeof RECORD_COLLECTIONS)[number];

/** Collections in which every device publishes what it counted itself, under keys that begin with its install id. */
export const DEVICE_COLLECTIONS = ['coverage', 'stats'] as const satisfies readonly RecordCollection[];
export type DeviceCollection = (typeof DEVICE_COLLECTIONS)[number];

/** One record as the back-end keeps it. */
export interface SyncRecord {
  readonly key: string;
  /** Milliseconds of the writing device's clock; of two versions the higher one holds. */
  readonly version: number;
  readonly deleted: boolean;
  readonly value: string | null;
}

/** What was last exchanged under a record key. */
export interface ExchangedRecord {
  readonly key: string;
  /** The thing on this device that the record stands for. */
  readonly localKey: string;
  readonly version: number;
  /** The hash of the value, or one of the two marks below. */
  readonly hash: string;
}

/** In place of a hash: the record is deleted. */
export const DELETED = 'deleted';
/** In place of a hash: another device deleted the record, and this one kept its own copy. */
export const KEPT = 'kept';

/** Tells whether a value differs from the one last exchanged. Hashes stay on the device. */
export function hashOf(text: string): string {
  const basis = 0x811c9dc5;
  const prime = 0x1000193;
  let first = basis;
  let second = prime;
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    first = Math.imul(first ^ unit, prime);
    second = Math.imul(second ^ unit, basis);
  }
  return `${text.length}:${(first >>> 0).toString(16)}${(second >>> 0).toString(16)}`;
}

/** The two tables behind record sync: what changed here, and what was last exchanged. */
export class RecordLedger {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /** Notes that a thing changed, as the schema's triggers do. */
  async mark(collection: RecordCollection, localKey: string): Promise<void> {
    await this.database.execute(
      `INSERT INTO sync_changes (collection, key, n) VALUES (?, ?, 1)
       ON CONFLICT (collection, key) DO UPDATE SET n = n + 1`,
      [collection, localKey],
    );
  }

  /** Has a change that waits to be sent go out after what is being exchanged; false when none waits. */
  async markAgain(collection: RecordCollection, localKey: string): Promise<boolean> {
    const { changes } = await this.database.execute(
      'UPDATE sync_changes SET n = n + 1 WHERE collection = ? AND key = ?',
      [collection, localKey],
    );
    return changes > 0;
  }

  async remember(collection: RecordCollection, record: ExchangedRecord): Promise<void> {
    await this.database.execute(
      'INSERT OR REPLACE INTO sync_records (collection, key, local_key, version, hash) VALUES (?, ?, ?, ?, ?)',
      [collection, record.key, record.localKey, record.version, record.hash],
    );
  }

  async recordFor(collection: RecordCollection, key: string): Promise<ExchangedRecord | undefined> {
    const row = await queryOne(
      this.database,
      'SELECT key, local_key, version, hash FROM sync_records WHERE collection = ? AND key = ?',
      [collection, key],
    );
    return row && exchangedOf(row);
  }

  /** The records that stand for one thing on this device: a message that two devices heard has two. */
  async recordsOf(collection: RecordCollection, localKey: string): Promise<readonly ExchangedRecord[]> {
    const rows = await this.database.query(
      // Without the sign, SQLite goes through the whole collection, only to have it in this order.
      'SELECT key, local_key, version, hash FROM sync_records WHERE collection = ? AND local_key = ? ORDER BY +key',
      [collection, localKey],
    );
    return rows.map(exchangedOf);
  }
}

function exchangedOf(row: SqlRow): ExchangedRecord {
  return {
    key: textOf(row.key),
    localKey: textOf(row.local_key),
    version: numberOf(row.version),
    hash: textOf(row.hash),
  };
}
