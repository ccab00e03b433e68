import { accessSync, constants, mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import Database from 'better-sqlite3';
import { CannotStart } from './cannot-start';

/** Where the platform's users expect an application to keep its data. */
export function usualDataDirectory(): string {
  const { env, platform } = process;
  if (platform === 'win32') return join(env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'), 'Quilvane');
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Quilvane');
  return join(env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'quilvane');
}

/**
 * Makes the directory for its owner alone where it is missing, and holds it until the process ends: two stations that
 * write the same files would undo each other's work.
 */
export function holdDataDirectory(directory: string): { readonly path: string; release(): void } {
  const path = resolve(directory);
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 });
    accessSync(path, constants.R_OK | constants.W_OK | constants.X_OK);
  } catch (error) {
    throw new CannotStart(`The data directory ${path} can't be used: ${(error as Error).message}`);
  }
  // SQLite's lock on a file belongs to the process: the system drops it however the process ends, and no leftover of a
  // crash can shut the station out.
  const lock = new Database(join(path, 'host.lock'), { timeout: 0 });
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if (!(error instanceof Database.SqliteError && error.code === 'SQLITE_BUSY')) throw error;
    throw new CannotStart(`Another station is running on ${path}. Stop it first, or choose another --data directory`);
  }
  return { path, release: () => lock.close() };
}
