/*
 * Keeps settings as rows of key, text and time, and reads the text back as JSON, a number or a
 * boolean. The typed readers go through get and setJson goes through set, so the table knows
 * nothing of types. Nothing is cached here: each read sends its own query.
 */
import type { SqlDatabase, SqlRow } from './sql';
import { numberOf, queryOne, textOf } from './sql-values';

export interface SettingRecord {
  readonly key: string;
  readonly value: string;
  readonly updatedAt: number;
}

/** Text values by dotted key. Every writer says when the value was set, so that a merge can keep the newer of two. */
export class SettingsStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /**
   * Inside a transaction body, use the store returned here, so that its statements go through the
   * transaction's handle.
   */
  bound(transaction: SqlDatabase): SettingsStore {
    return new SettingsStore(transaction);
  }

  async get(key: string): Promise<string | undefined> {
    const row = await queryOne(this.database, 'SELECT value FROM settings WHERE key = ?', [key]);
    // Tests the row and not its value, so a stored empty text comes back as an empty text and only
    // a missing key gives undefined.
    return row && textOf(row.value);
  }

  /**
   * Overwrites whatever the times say: a row at 10 gives way to a write at 1 and then carries 1.
   */
  async set(key: string, value: string, updatedAt: number): Promise<true> {
    await this.database.execute(
      `INSERT INTO settings (key, value, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
      [key, value, updatedAt],
    );
    return true;
  }

  /** False when the stored value is newer and stays. */
  async setIfNewer(key: string, value: string, updatedAt: number): Promise<boolean> {
    // When the WHERE fails, the conflict updates nothing and changes is 0. Against a row at 10, a
    // write at 9 gives false and one at 10 gives true. A key without a row is inserted whatever
    // its time, even just after remove.
    const { changes } = await this.database.execute(
      `INSERT INTO settings (key, value, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at
       WHERE excluded.updated_at >= settings.updated_at`,
      [key, value, updatedAt],
    );
    return changes > 0;
  }

  async remove(key: string): Promise<void> {
    await this.database.execute('DELETE FROM settings WHERE key = ?', [key]);
  }

  async all(): Promise<readonly SettingRecord[]> {
    return (await this.database.query('SELECT key, value, updated_at FROM settings ORDER BY key')).map(settingOf);
  }

  async changedSince(time: number): Promise<readonly SettingRecord[]> {
    const rows = await this.database.query(
      'SELECT key, value, updated_at FROM settings WHERE updated_at >= ? ORDER BY updated_at',
      [time],
    );
    return rows.map(settingOf);
  }

  /** What is stored may be of any shape: the caller reads it through its own normaliser. */
  async getJson<T = unknown>(key: string, fallback: T): Promise<T> {
    const text = await this.get(key);
    if (text === undefined) return fallback;
    try {
      // Valid JSON is returned unchecked: the text "null" gives null and not the fallback.
      return JSON.parse(text);
    } catch {
      return fallback;
    }
  }

  setJson(key: string, value: unknown, updatedAt: number): Promise<true> {
    return this.set(key, JSON.stringify(value), updatedAt);
  }

  async getNumber(key: string, fallback: number): Promise<number> {
    const text = await this.get(key);
    // Number would turn an empty or blank text into 0, so those become NaN first and end at the
    // fallback, as Infinity does.
    const value = text === undefined || text.trim() === '' ? Number.NaN : Number(text);
    return Number.isFinite(value) ? value : fallback;
  }

  async getBoolean(key: string, fallback: boolean): Promise<boolean> {
    const text = await this.get(key);
    // The fallback serves a missing key alone; "TRUE" or an empty text reads as false.
    return text === undefined ? fallback : text === 'true' || text === '1';
  }
}

function settingOf(row: SqlRow): SettingRecord {
  return { key: textOf(row.key), value: textOf(row.value), updatedAt: numberOf(row.updated_at) };
}
