import type { SqlValue } from './api';

/**
 * What a station has heard in years takes minutes to copy out of a damaged database. So the new one begins without these
 * tables, and fetches them while the station is on the air. Rows come after those that they refer to.
 */
export const KEPT_LOG = ['packets', 'packet_copies', 'positions'];

/** The entry of the table "meta" that tells what is still to be fetched: a list of `KeptTable`s as JSON. */
export const KEPT_LOG_KEY = 'kept_log';

/** A table in a damaged database, from a row on. */
export interface KeptTable {
  readonly file: string;
  readonly table: string;
  readonly from: number;
}

export interface KeptRows {
  readonly columns: readonly string[];
  readonly rows: readonly (readonly SqlValue[])[];
  /** The row to go on from. */
  readonly next: number;
}
