import type { SqlDatabase, SqlValue } from '../sql';
import { numberOf } from '../sql-values';

/** Why the station could not receive: in the background, links gone silent, or no link at all. */
export type ReceptionGapReason = 'background' | 'stale' | 'offline';

export interface ReceptionGap {
  readonly id: number;
  readonly startedAt: number;
  readonly endedAt: number;
  readonly reason: ReceptionGapReason;
}

/** The stretches of time in which the station could not receive, so that its silence isn't taken for theirs. */
export class ReceptionLog {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /** The new gap's id; -1, with nothing stored, for a stretch of no length. */
  async record(startedAt: number, endedAt: number, reason: ReceptionGapReason): Promise<number> {
    if (endedAt <= startedAt) return -1;
    const { lastInsertRowId } = await this.database.execute(
      'INSERT INTO reception_gaps (started_at, ended_at, reason) VALUES (?, ?, ?)',
      [startedAt, endedAt, reason],
    );
    return lastInsertRowId;
  }

  /** The gaps that touch the time from `since` to `until`, the last to end first. */
  async list(
    options: { readonly since?: number; readonly until?: number; readonly limit?: number } = {},
  ): Promise<readonly ReceptionGap[]> {
    const { since = 0, until = Number.MAX_SAFE_INTEGER, limit = 200 } = options;
    const rows = await this.database.query(
      `SELECT * FROM reception_gaps WHERE ended_at >= ? AND started_at <= ?
       ORDER BY ended_at DESC, id DESC LIMIT ?`,
      [since, until, limit],
    );
    return rows.map((row) => ({
      id: numberOf(row.id),
      startedAt: numberOf(row.started_at),
      endedAt: numberOf(row.ended_at),
      reason: reasonOf(row.reason),
    }));
  }

  async prune(before: number): Promise<number> {
    return (await this.database.execute('DELETE FROM reception_gaps WHERE ended_at < ?', [before])).changes;
  }
}

function reasonOf(stored: SqlValue | undefined): ReceptionGapReason {
  return stored === 'background' || stored === 'stale' ? stored : 'offline';
}
