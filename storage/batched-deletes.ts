import type { SqlDatabase, SqlValue } from './sql';

/** Rows deleted by one statement. A packet takes its copies along, so a thousand of them would hold up the links. */
const ROWS_PER_PASS = 500;

/** Deletes every row that meets the condition and answers how many. Table and condition are the caller's own text. */
export async function deleteInBatches(
  database: SqlDatabase,
  table: string,
  condition: string,
  params: readonly SqlValue[] = [],
): Promise<number> {
  const sql = `DELETE FROM ${table} WHERE rowid IN (SELECT rowid FROM ${table} WHERE ${condition} LIMIT ${ROWS_PER_PASS})`;
  let deleted = 0;
  for (;;) {
    const { changes } = await database.execute(sql, params);
    deleted += changes;
    if (changes < ROWS_PER_PASS) return deleted;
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
    const wanted = Math.min(ROWS_PER_PASS, remaining);
    const { changes } = await database.execute(sql, [...params, wanted]);
    deleted += changes;
    remaining -= changes;
    if (changes < wanted) break;
  }
  return deleted;
}
