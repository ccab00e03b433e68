import type { ExecuteResult, SqlRow, SqlValue } from '../native/sqlite/api';

export type { ExecuteResult, SqlRow, SqlValue };

/**
 * What every store is written against. A lease on the database offers it, and so does the handle of a running
 * transaction, so that a store can be bound to either.
 */
export interface SqlDatabase {
  /** Runs one statement with its values bound to the "?" in order. */
  execute(sql: string, params?: readonly SqlValue[]): Promise<ExecuteResult>;
  query(sql: string, params?: readonly SqlValue[]): Promise<readonly SqlRow[]>;
  /**
   * Commits when the body resolves and rolls back when it fails. The transaction holds the connection, so the body
   * sends its statements through the handle alone: one sent elsewhere waits for the transaction that waits for it.
   * A transaction inside a transaction joins it, without a savepoint of its own.
   */
  transaction<T>(body: (transaction: SqlDatabase) => Promise<T>): Promise<T>;
}

/** The setting that names the damaged file which the database was made from, until somebody has read of it. */
export const MENDED_FROM_KEY = 'database.mendedFrom';

/** The setting that names the copy made of a newer version's database, until somebody has read of it. */
export const NEWER_KEPT_KEY = 'database.newerKeptAs';

/** One holder's share of the connection to a database file. The last one to close closes the connection. */
export interface DatabaseLease extends SqlDatabase {
  /** The name of a damaged file, when this one was made of what could be read there. */
  readonly mendedFrom: string | null;
  /** Ends when all that was committed before is safe from a power cut. Holds up no statement. */
  sync(): Promise<void>;
  close(): Promise<void>;
}
