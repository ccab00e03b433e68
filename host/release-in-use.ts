import { join } from 'node:path';
import Database from 'better-sqlite3';

/** Several stations may run from one folder, each with data of its own. None deletes a release that another one runs. */
const lockFile = (release: string) => join(release, 'host', 'in-use');

/** A lock that nobody refers to would end as soon as Node.js tidies up. */
const held: Database.Database[] = [];

/** Until this process ends, however that happens. */
export function holdRelease(release: string): void {
  try {
    const lock = new Database(lockFile(release));
    lock.exec('BEGIN; SELECT * FROM sqlite_schema');
    held.push(lock);
  } catch {
    // It lies where only the administrator may write, and there no station deletes anything.
  }
}

export function isInUse(release: string): boolean {
  let lock: Database.Database | null = null;
  try {
    lock = new Database(lockFile(release), { timeout: 0 });
    lock.exec('BEGIN EXCLUSIVE');
    return false;
  } catch (error) {
    return error instanceof Database.SqliteError && error.code === 'SQLITE_BUSY';
  } finally {
    lock?.close();
  }
}
