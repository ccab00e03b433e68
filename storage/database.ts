import { isDesktop } from '../foundation/desktop';
import { noteApp } from '../foundation/logs/app-log';
import { ReleasedDatabaseError } from '../foundation/released-database-error';
import { soon } from '../foundation/time/soon';
import { timeOfDay } from '../foundation/time/timing';
import { ListenerSet, type Unsubscribe } from '../links/listener-set';
import { smallFiles } from '../native/files';
import { sqlite } from '../native/sqlite';
import type { SqliteFile } from '../native/sqlite/api';
import { askToKeepStorage, holdTabLock, storageLost } from '../native/tab-lock';
import { isDamage, mendHostFile, openHostFile } from './host-file';
import { isRefusal } from './room-for-news';
import { type ConnectionOptions, SharedConnection } from './shared-connection';
import type { DatabaseLease, ExecuteResult, SqlDatabase, SqlRow, SqlValue } from './sql';

const DATABASE_NAME = 'quilvane.db';
const RELOAD_TIMEOUT_MS = 3000;

interface ConnectionEntry {
  readonly opening: Promise<SharedConnection>;
  leases: number;
}

const connections = new Map<string, ConnectionEntry>();
/** By file name, the end of the last connection to it: one file never has two connections at a time. */
const endings = new Map<string, Promise<void>>();
let lostStorage = false;
/** By file name, whether a damaged one has been replaced. Where the new one is damaged too, that wouldn't help. */
const damages = new Map<string, 'found' | 'mended'>();
const damageFound = new ListenerSet<[]>();
const refusalFound = new ListenerSet<[]>();

/** Tells that a database has proved damaged. Whoever closes it and opens it anew gets one made of what can be read. */
export function onDamage(listener: () => void): Unsubscribe {
  return damageFound.add(listener);
}

/** Tells of each statement that the disk has refused. */
export function onRefusal(listener: () => void): Unsubscribe {
  return refusalFound.add(listener);
}

/** A lease on the one connection to a database file, opened by the first who asks. */
export async function openDatabase(name: string = DATABASE_NAME): Promise<DatabaseLease> {
  const entry = connections.get(name) ?? startOpening(name);
  entry.leases++;
  const connection = await entry.opening;
  return new Lease(connection, async () => {
    entry.leases--;
    if (entry.leases > 0) return;
    forget(name, entry);
    await end(name, connection.close());
  });
}

/**
 * Closes every connection behind the work already asked of it, and lets nothing run after that: a script about to be
 * replaced must not write next to its successor. Statements sent later fail at once; a station that goes on after all
 * has to take a new lease. Waits no longer than the given time.
 */
export async function closeAllForReload(timeoutMs: number = RELOAD_TIMEOUT_MS): Promise<void> {
  const closing = [...connections].map(async ([name, entry]) => {
    const connection = await entry.opening;
    forget(name, entry);
    await end(name, connection.retire());
  });
  await soon(Promise.allSettled(closing), timeoutMs);
}

function startOpening(name: string): ConnectionEntry {
  const entry: ConnectionEntry = { opening: openConnection(name), leases: 0 };
  connections.set(name, entry);
  entry.opening.catch(() => forget(name, entry));
  return entry;
}

function forget(name: string, entry: ConnectionEntry): void {
  if (connections.get(name) === entry) connections.delete(name);
}

function end(name: string, closing: Promise<void>): Promise<void> {
  endings.set(name, closing);
  return closing;
}

async function openConnection(name: string): Promise<SharedConnection> {
  await endings.get(name)?.catch(() => undefined);
  return isDesktop() ? openAtHost(name) : openHere(name);
}

async function openHere(name: string): Promise<SharedConnection> {
  await holdTabLock(closeAllForReload);
  askToKeepStorage();
  const onFailure = (error: unknown) => {
    lostStorage ||= storageLost(error);
  };
  return connect(() => sqlite.open(name), { retries: true, isLost: () => lostStorage, onFailure });
}

async function openAtHost(name: string): Promise<SharedConnection> {
  const isDamaged = damages.get(name) === 'found';
  const mendedFrom = isDamaged ? await mendHostFile(name) : null;
  if (isDamaged) damages.set(name, 'mended');
  const onFailure = (error: unknown) => {
    if (damages.has(name) || !isDamage(error) || !takesFiles()) return;
    damages.set(name, 'found');
    damageFound.tell();
  };
  return connect(() => openHostFile(name), { mendedFrom, onFailure });
}

async function connect(open: () => Promise<SqliteFile>, options: ConnectionOptions): Promise<SharedConnection> {
  const onFailure = (error: unknown) => {
    if (isRefusal(error)) refusalFound.tell();
    options.onFailure(error);
  };
  try {
    return new SharedConnection(await prepared(await open()), { ...options, onFailure });
  } catch (error) {
    onFailure(error);
    throw error;
  }
}

/**
 * The system makes a disk that goes bad read-only. Nothing can take the place of a database there, and whoever closed it
 * could not open it again: with it, the links at least go on.
 */
function takesFiles(): boolean {
  try {
    smallFiles.write('cache', 'test', '');
    smallFiles.delete('cache', 'test');
    return true;
  } catch {
    return false;
  }
}

async function prepared(file: SqliteFile): Promise<SqliteFile> {
  try {
    await file.exec('PRAGMA busy_timeout = 5000');
    await file.exec('PRAGMA foreign_keys = ON');
    await file.exec('PRAGMA journal_mode = WAL');
  } catch (error) {
    await file.close().catch(() => undefined);
    throw error;
  }
  try {
    await file.exec('PRAGMA journal_size_limit = 8388608');
    await file.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  } catch {
    // The journal stays longer than it need be; the database works all the same.
  }
  return file;
}

class Lease implements DatabaseLease {
  readonly mendedFrom: string | null;
  private readonly connection: SharedConnection;
  private readonly release: () => Promise<void>;
  private closedAt: number | null = null;
  private refusals = 0;

  constructor(connection: SharedConnection, release: () => Promise<void>) {
    this.mendedFrom = connection.mendedFrom;
    this.connection = connection;
    this.release = release;
  }

  execute(sql: string, params?: readonly SqlValue[]): Promise<ExecuteResult> {
    return this.closedAt === null ? this.connection.execute(sql, params) : this.refuse(statementKind(sql));
  }

  query(sql: string, params?: readonly SqlValue[]): Promise<readonly SqlRow[]> {
    return this.closedAt === null ? this.connection.query(sql, params) : this.refuse(statementKind(sql));
  }

  transaction<T>(body: (transaction: SqlDatabase) => Promise<T>): Promise<T> {
    return this.closedAt === null ? this.connection.transaction(body) : this.refuse('a transaction');
  }

  sync(): Promise<void> {
    return this.closedAt === null ? this.connection.sync() : this.refuse('a sync');
  }

  async close(): Promise<void> {
    if (this.closedAt !== null) return;
    this.closedAt = timeOfDay();
    await this.release();
  }

  private refuse(kind: string): Promise<never> {
    this.refusals++;
    if (this.refusals === 1) {
      const seconds = Math.max(0, Math.round((timeOfDay() - (this.closedAt ?? 0)) / 1000));
      noteApp(
        'app',
        `database: a statement (${kind}) came for a handle closed ${seconds} s ago and was refused. ` +
          'A stopped engine finishing late; later ones on this handle are not listed',
      );
    }
    return Promise.reject(new ReleasedDatabaseError());
  }
}

/** A statement in a few words for the log: what it does and the first table it names. */
export function statementKind(sql: string): string {
  const verb = /^\s*([A-Za-z]+)/.exec(sql)?.[1]?.toUpperCase() ?? 'statement';
  const table = /\b(?:FROM|INTO|UPDATE|TABLE(?:\s+IF(?:\s+NOT)?\s+EXISTS)?)\s+["`[]?([A-Za-z_]\w*)/i.exec(sql)?.[1];
  return table ? `${verb} ${table}` : verb;
}
