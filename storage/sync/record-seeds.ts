import { COVERAGE_LAT_OFFSET, COVERAGE_LON_OFFSET } from '../heard/coverage-store';
import type { SqlDatabase, SqlValue } from '../sql';
import { queryNumber } from '../sql-values';
import type { RecordCollection } from './record-ledger';
import { TILE_CELLS } from './record-tallies';

const ROWS_PER_SEED = 2000;

type SeededCollection = Exclude<RecordCollection, 'stats'>;

/** Notes everything that a collection holds for sending. Deletions that were noted before stay. */
export async function noteAll(
  transaction: SqlDatabase,
  collection: SeededCollection,
  historySince: number | null,
): Promise<void> {
  const { key, table, condition } = SEEDS[collection];
  const values: SqlValue[] = collection === 'messages' ? [historySince ?? 0] : [];
  const last = await queryNumber(transaction, `SELECT max(rowid) FROM ${table}`);
  // Tens of thousands of messages in one statement would hold up the links.
  for (let row = 1; row <= last; row += ROWS_PER_SEED) {
    const rows = [row, row + ROWS_PER_SEED - 1];
    await transaction.execute(
      `DELETE FROM sync_changes
       WHERE collection = ? AND key IN (SELECT ${key} FROM ${table} WHERE rowid BETWEEN ? AND ?)`,
      [collection, ...rows],
    );
    await transaction.execute(
      `INSERT INTO sync_changes (collection, key, n)
       SELECT DISTINCT ?, ${key}, 1 FROM ${table} WHERE rowid BETWEEN ? AND ? AND ${condition}`,
      [collection, ...rows, ...values],
    );
  }
}

const STATION_KEY = "call || CASE ssid WHEN 0 THEN '' ELSE '-' || ssid END";

/** Where the keys of a collection come from; the schema's triggers write the same ones. */
const SEEDS: Readonly<
  Record<SeededCollection, { readonly key: string; readonly table: string; readonly condition: string }>
> = {
  threads: { key: 'id', table: 'threads', condition: "id NOT LIKE 'app:%'" },
  messages: { key: 'id', table: 'messages', condition: "thread_id NOT LIKE 'app:%' AND created_at >= ?" },
  pins: { key: STATION_KEY, table: 'pinned', condition: 'TRUE' },
  blocks: { key: STATION_KEY, table: 'blocked', condition: 'TRUE' },
  coverage: {
    // "||" binds closer than the division.
    key: `((cell_lat + ${COVERAGE_LAT_OFFSET}) / ${TILE_CELLS}) || '/' || ((cell_lon + ${COVERAGE_LON_OFFSET}) / ${TILE_CELLS})`,
    table: 'coverage',
    condition: 'TRUE',
  },
};
