import { isRecord, parseJson } from '../../foundation/json';
import { KEPT_LOG, KEPT_LOG_KEY, type KeptRows, type KeptTable } from '../../native/sqlite/kept-log';
import { readKeptRows } from '../host-file';
import { readMeta, writeMeta } from '../meta';
import type { SqlDatabase } from '../sql';

/**
 * Fetches what was heard before the database proved damaged, and goes on where it was interrupted. Answers how many rows
 * came.
 */
export async function fetchKeptLog(database: SqlDatabase): Promise<number> {
  let fetched = 0;
  for (;;) {
    const [first] = await keptTables(database);
    if (!first) return fetched;
    const part = await readKeptRows(first);
    await database.transaction(async (transaction) => {
      const [current, ...others] = await keptTables(transaction);
      // Somebody has cleared the log meanwhile.
      if (current?.file !== first.file || current.table !== first.table) return;
      if (part) fetched += await insertRows(transaction, first.table, part);
      await noteKept(transaction, part ? [{ ...first, from: part.next }, ...others] : others);
    });
  }
}

/** What is cleared from the log doesn't come back out of a damaged file. The stations' tracks do. */
export async function forgetKeptPackets(database: SqlDatabase): Promise<void> {
  await database.transaction(async (transaction) => {
    const tables = await keptTables(transaction);
    const tracks = tables.filter(({ table }) => table === 'positions');
    if (tables.length > 0) await noteKept(transaction, tracks);
  });
}

async function keptTables(database: SqlDatabase): Promise<readonly KeptTable[]> {
  const noted = parseJson((await readMeta(database, KEPT_LOG_KEY)) ?? '[]');
  return Array.isArray(noted) ? noted.filter(isKeptTable) : [];
}

function isKeptTable(noted: unknown): noted is KeptTable {
  return isRecord(noted) && KEPT_LOG.some((table) => table === noted.table) && Number.isSafeInteger(noted.from);
}

function noteKept(transaction: SqlDatabase, tables: readonly KeptTable[]): Promise<void> {
  return writeMeta(transaction, KEPT_LOG_KEY, JSON.stringify(tables));
}

async function insertRows(transaction: SqlDatabase, table: string, { columns, rows }: KeptRows): Promise<number> {
  // The packet that a row refers to may have been in a damaged page.
  const values = columns.map((column) => (column === 'packet_id' ? '(SELECT id FROM packets WHERE id = ?)' : '?'));
  const sql = `INSERT OR IGNORE INTO ${table} (${columns.join(', ')}) VALUES (${values.join(', ')})`;
  let inserted = 0;
  for (const row of rows) inserted += (await transaction.execute(sql, row)).changes;
  return inserted;
}
