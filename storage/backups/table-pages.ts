import type { SqlDatabase, SqlRow } from '../sql';
import { numberOf } from '../sql-values';

const ROWS_PER_PAGE = 1000;

/** A whole table, page by page in the order of filing: read at once, a long one would hold up the links. */
export async function* tablePages(
  database: SqlDatabase,
  table: string,
  columns = '*',
): AsyncGenerator<readonly SqlRow[]> {
  const sql = `SELECT rowid AS page_row, ${columns} FROM ${table} WHERE rowid > ? ORDER BY rowid LIMIT ${ROWS_PER_PAGE}`;
  for (let after = 0; ; ) {
    const rows = await database.query(sql, [after]);
    if (rows.length > 0) yield rows;
    if (rows.length < ROWS_PER_PAGE) return;
    after = numberOf(rows.at(-1)?.page_row);
  }
}
