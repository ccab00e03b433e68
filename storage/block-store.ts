import { type Callsign, formatCallsign, parseCallsign } from '../core';
import { stationKey } from './heard/station-key';
import type { SqlDatabase } from './sql';
import { numberOf, queryNumber, textOf, textOrNull } from './sql-values';

export interface BlockedStation {
  readonly callsign: string;
  readonly note: string | null;
  readonly createdAt: number;
}

/** The stations whose messages the user refuses. */
export class BlockStore {
  private readonly database: SqlDatabase;
  /** Every received message asks for it, so it is answered from memory once `load` has run. */
  private blocked: Set<string> | undefined;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /** A store inside a transaction. It has its own memory: after writing through it, `load` the main store again. */
  bound(transaction: SqlDatabase): BlockStore {
    return new BlockStore(transaction);
  }

  async load(): Promise<void> {
    this.blocked = new Set((await this.list()).map((station) => station.callsign));
  }

  async list(): Promise<readonly BlockedStation[]> {
    const rows = await this.database.query('SELECT call, ssid, note, created_at FROM blocked ORDER BY created_at DESC');
    return rows.map((row) => ({
      callsign: formatCallsign({ call: textOf(row.call), ssid: numberOf(row.ssid) }),
      note: textOrNull(row.note),
      createdAt: numberOf(row.created_at),
    }));
  }

  isBlocked(station: Callsign | string): boolean {
    return this.blocked?.has(typeof station === 'string' ? station.toUpperCase() : formatCallsign(station)) ?? false;
  }

  /** False for a text that is no callsign. Blocking again replaces the note and keeps the first time. */
  async block(text: string, createdAt: number, note: string | null = null): Promise<boolean> {
    if (!parseCallsign(text)) return false;
    const key = stationKey(text);
    await this.database.execute(
      `INSERT INTO blocked (call, ssid, note, created_at) VALUES (?, ?, ?, ?)
       ON CONFLICT (call, ssid) DO UPDATE SET note = excluded.note`,
      [key.call, key.ssid, note, createdAt],
    );
    this.blocked?.add(formatCallsign(key));
    return true;
  }

  async unblock(text: string): Promise<void> {
    const key = stationKey(text);
    await this.database.execute('DELETE FROM blocked WHERE call = ? AND ssid = ?', [key.call, key.ssid]);
    this.blocked?.delete(formatCallsign(key));
  }

  count(): Promise<number> {
    return queryNumber(this.database, 'SELECT count(*) FROM blocked');
  }
}
