/*
 * Keeps pinned stations in a table with one row per call and SSID, and lists them with the latest
 * pin first. Text from the caller is turned into a key by stationKey before it reaches SQL, so
 * pinning, unpinning and asking find the same row for the same text.
 */
import { formatCallsign, parseCallsign } from '../core';
import { stationKey } from './heard/station-key';
import type { SqlDatabase } from './sql';
import { numberOf, queryNumber, queryOne, textOf } from './sql-values';

export interface PinnedStation {
  readonly callsign: string;
  readonly createdAt: number;
}

/** The stations that the user keeps at the top. */
export class PinStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  async list(): Promise<readonly PinnedStation[]> {
    const rows = await this.database.query('SELECT call, ssid, created_at FROM pinned ORDER BY created_at DESC');
    return rows.map((row) => ({
      callsign: formatCallsign({ call: textOf(row.call), ssid: numberOf(row.ssid) }),
      createdAt: numberOf(row.created_at),
    }));
  }

  /** False for a text that is no callsign. A station that is pinned already keeps its first time. */
  async pin(text: string, createdAt: number): Promise<boolean> {
    // Checked here because this is where rows come in; the other methods need no such check, as a
    // key that was never stored matches no row.
    if (!parseCallsign(text)) return false;
    const key = stationKey(text);
    await this.database.execute(
      'INSERT INTO pinned (call, ssid, created_at) VALUES (?, ?, ?) ON CONFLICT (call, ssid) DO NOTHING',
      [key.call, key.ssid, createdAt],
    );
    // True also when nothing was inserted: pinning at 5 and again at 9 answers true twice and
    // leaves created_at at 5.
    return true;
  }

  async unpin(text: string): Promise<void> {
    const key = stationKey(text);
    await this.database.execute('DELETE FROM pinned WHERE call = ? AND ssid = ?', [key.call, key.ssid]);
  }

  async isPinned(text: string): Promise<boolean> {
    const key = stationKey(text);
    const row = await queryOne(this.database, 'SELECT 1 FROM pinned WHERE call = ? AND ssid = ?', [key.call, key.ssid]);
    return row !== undefined;
  }

  count(): Promise<number> {
    return queryNumber(this.database, 'SELECT count(*) FROM pinned');
  }
}
