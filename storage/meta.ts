import type { SqlDatabase } from './sql';
import { queryOne, textOrNull } from './sql-values';

/** Facts about the database itself: how far one-time work has come, and when counting began. */

export async function readMeta(database: SqlDatabase, key: string): Promise<string | null> {
  return textOrNull((await queryOne(database, 'SELECT value FROM meta WHERE key = ?', [key]))?.value);
}

export async function writeMeta(database: SqlDatabase, key: string, value: string): Promise<void> {
  await database.execute('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', [key, value]);
}
