import { accessSync, constants, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import Database from 'better-sqlite3';
import { uptime } from '../foundation/time/uptime';
import { deleteFile } from '../native/files/delete-file';
import { CannotStart } from './cannot-start';
import { TYPED } from './installation';

/** Where the platform's users expect an application to keep its data. */
export function usualDataDirectory(): string {
  const { env, platform } = process;
  if (platform === 'win32') return join(env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'), 'Quilvane');
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Quilvane');
  return join(env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'quilvane');
}

interface DataDirectory {
  readonly path: string;
  /** Leaves the station's start address for whoever wants to start another one here. */
  noteAddress(address: string): void;
  release(): void;
}

/** Somebody else holds the data directory. */
export class StationRuns extends CannotStart {
  /** The start address of that station; null while it is still starting. */
  readonly address: string | null;
  readonly startedAt: number;
  /** The number of its process, where known. */
  readonly process: string | undefined;

  constructor(path: string, note: string | null, startedAt: number) {
    super(
      `Another station is running on ${path}. Stop it first with "${TYPED.stop}", or choose another --data directory`,
    );
    const [address, process] = note?.split(' ') ?? [];
    this.address = address ?? null;
    this.process = process;
    this.startedAt = startedAt;
  }
}

const STARTS_WITHIN_MS = 60_000;

/**
 * Runs what needs the data directory, or else the address of the station that holds it. While the computer starts one, its
 * owner may click on the icon: that one is waited for.
 */
export async function onceStarted<T>(run: () => T | Promise<T>): Promise<T> {
  const deadline = uptime() + STARTS_WITHIN_MS;
  for (;;) {
    try {
      return await run();
    } catch (error) {
      if (!(error instanceof StationRuns) || error.address !== null || uptime() > deadline) throw error;
      await new Promise((retry) => setTimeout(retry, 500));
    }
  }
}

/**
 * Makes the directory for its owner alone where it is missing, and holds it until the process ends: two stations that
 * write the same files would undo each other's work.
 */
export function holdDataDirectory(directory: string, waitMs = 0): DataDirectory {
  const path = usable(directory);
  const lockFile = join(path, 'host.lock');
  const addressFile = join(path, 'host.address');
  // SQLite's lock on a file belongs to the process: the system drops it however the process ends, and no leftover of a
  // crash can shut the station out.
  const lock = new Database(lockFile, { timeout: waitMs });
  const forgetAddress = () => deleteFile(addressFile);
  try {
    // On a full disk there is no room for a journal.
    lock.pragma('journal_mode = MEMORY');
    lock.exec('BEGIN EXCLUSIVE');
    forgetAddress();
  } catch (error) {
    lock.close();
    const code = error instanceof Database.SqliteError ? error.code : null;
    if (code === 'SQLITE_NOTADB') {
      // Damaged, and there was nothing in it.
      deleteFile(lockFile);
      return holdDataDirectory(directory, waitMs);
    }
    // Of a disk that an error has made read-only, some systems say so only when something is written.
    if (code !== 'SQLITE_BUSY') throw unusable(path, error);
    throw notedStation(directory);
  }
  return {
    path,
    noteAddress(address) {
      try {
        // It lets in whoever reads it.
        writeFileSync(addressFile, `${address} ${process.pid}`, { mode: 0o600 });
      } catch (error) {
        forgetAddress();
        console.error(`"${TYPED.start}" and "${TYPED.stop}" won't find this station: ${(error as Error).message}.`);
      }
    },
    release() {
      try {
        forgetAddress();
      } catch {
        // On a disk that has become read-only it stays, as after a power cut. Whoever starts next knows by the lock.
      }
      lock.close();
    },
  };
}

/** The station of a data directory as it has noted itself, which after a power cut it may have done long ago. */
export function notedStation(directory: string): StationRuns {
  const path = usable(directory);
  const addressFile = join(path, 'host.address');
  const hasStarted = existsSync(addressFile);
  return new StationRuns(
    path,
    hasStarted ? readFileSync(addressFile, 'utf8') : null,
    // biome-ignore lint/plugin: files have their times from this clock as well
    hasStarted ? statSync(addressFile).mtimeMs : Date.now(),
  );
}

function usable(directory: string): string {
  const path = resolve(directory);
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 });
    accessSync(path, constants.R_OK | constants.W_OK | constants.X_OK);
    return path;
  } catch (error) {
    throw unusable(path, error);
  }
}

function unusable(path: string, error: unknown): CannotStart {
  return new CannotStart(`The data directory ${path} can't be used: ${(error as Error).message}`);
}
