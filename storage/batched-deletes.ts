import { isDesktop } from '../foundation/desktop';
import type { SqlDatabase, SqlValue } from './sql';

/** Deletes every row that meets the condition and answers how many. Table and condition are the caller's own text. */
export async function deleteInBatches(
  database: SqlDatabase,
  table: string,
  condition: string,
  params: readonly SqlValue[] = [],
): Promise<number> {
  const most = rowsPerPass(table);
  const sql = `DELETE FROM ${table} WHERE rowid IN (SELECT rowid FROM ${table} WHERE ${condition} LIMIT ${most})`;
  let deleted = 0;
  for (;;) {
    const { changes } = await database.execute(sql, params);
    deleted += changes;
    if (changes < most) return deleted;
  }
}

/** Deletes the first `count` rows, in the given order, of those that meet the condition. */
export async function deleteFirstInBatches(
  database: SqlDatabase,
  table: string,
  condition: string,
  params: readonly SqlValue[],
  order: string,
  count: number,
): Promise<number> {
  const sql = `DELETE FROM ${table} WHERE rowid IN (SELECT rowid FROM ${table} WHERE ${condition} ORDER BY ${order} LIMIT ?)`;
  let remaining = Math.floor(count);
  let deleted = 0;
  while (remaining > 0) {
    const wanted = Math.min(rowsPerPass(table), remaining);
    const { changes } = await database.execute(sql, [...params, wanted]);
    deleted += changes;
    remaining -= changes;
    if (changes < wanted) break;
  }
  return deleted;
}

/**
 * How many rows one statement deletes. Each of the log's lies in several indexes, at a place of its own: 500 of them would
 * hold up the links of a small computer for 100 ms. Only in the host do these wait for SQLite; in a browser every
 * statement takes that long.
 */
function rowsPerPass(table: string): number {
  const isLog = table === 'packets' || table === 'positions';
  return isLog && isDesktop() ? 100 : 500;
}
