import { mkdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import Database, { type Statement } from 'better-sqlite3';
import { TaskQueue } from '../../foundation/task-queue';
import { uptime } from '../../foundation/time/uptime';
import { dataFolder } from '../data-folder';
import { checkDatabaseName, type ExecuteResult, type Sqlite, type SqliteFile, type SqlRow, type SqlValue } from './api';
import { Checkpointer } from './checkpointer';

export const sqlite: Sqlite = {
  async open(name) {
    const path = databasePath(name);
    if (statSync(path, { throwIfNoEntry: false })?.isDirectory()) throw new Error(`${path} is not a database`);
    return inOrder(new BetterSqliteFile(path));
  },
};

export function databasePath(name: string): string {
  checkDatabaseName(name);
  const folder = join(dataFolder(), 'databases');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return join(folder, name);
}

// Preparing a statement costs more than running most of them. The stores use some hundred different texts;
// the ones with lists of varying length push each other out.
const KEPT_STATEMENTS = 300;

/** The journal's length at which SQLite makes a checkpoint itself, for when the checkpointer can't keep up. */
const PAGES_WITHOUT_CHECKPOINTER = 8000;

/** The longest that a chain of statements keeps timers and sockets waiting. */
const LONGEST_RUN_MS = 5;

const LOCKED_RETRY_MS = 50;

interface KeptStatement {
  readonly statement: Statement;
  /** A row without values, for statements that answer rows. */
  readonly emptyRow: SqlRow;
  readonly columns: readonly string[];
}

class BetterSqliteFile implements SqliteFile {
  private readonly database: Database.Database;
  private readonly statements = new Map<string, KeptStatement>();
  private readonly checkpointer: Checkpointer;
  /** How long a statement waits for a file that another program has locked. */
  private patienceMs = 5000;

  constructor(path: string) {
    this.database = new Database(path, { timeout: 0 });
    this.checkpointer = new Checkpointer(path, () => this.database.pragma('journal_size_limit', { simple: true }));
    this.database.pragma(`wal_autocheckpoint = ${PAGES_WITHOUT_CHECKPOINTER}`);
    // Otherwise a Mac only hands a checkpoint to its disk, which writes it in any order, and after a power cut the file may
    // be damaged. Other systems always wait for the disk.
    this.database.pragma('checkpoint_fullfsync = ON');
  }

  async exec(sql: string): Promise<void> {
    await this.turn();
    if (this.setsPatience(sql)) return;
    await this.onceUnlocked(() => this.database.exec(sql));
    this.afterWriting(sql, 1);
  }

  async run(sql: string, params: readonly SqlValue[]): Promise<ExecuteResult> {
    await this.turn();
    if (this.setsPatience(sql)) return { changes: 0, lastInsertRowId: 0 };
    // Over the packets of years it takes seconds, on a small computer a minute, and the page is to answer meanwhile. Made in
    // the other thread, the index is there when this one asks for it. Each start asks, and that thread takes long to begin.
    const [, index = ''] = /^CREATE INDEX IF NOT EXISTS (\w+)/.exec(sql) ?? [];
    const found = () => this.rowsOf('SELECT 1 FROM sqlite_master WHERE name = ?', [index]);
    if (index && !this.database.inTransaction && (await this.onceUnlocked(found)).length === 0)
      await this.checkpointer.make(sql);
    const write = () => this.prepare(sql).statement.run(params.map(bindable));
    const isByItself = !this.database.inTransaction && /^\s*(?:INSERT|UPDATE|DELETE)\b/i.test(sql);
    const { changes, lastInsertRowid } = await (isByItself ? this.change(write) : this.onceUnlocked(write));
    this.afterWriting(sql, changes);
    await letOthersIn();
    return { changes, lastInsertRowId: Number(lastInsertRowid) };
  }

  async all(sql: string, params: readonly SqlValue[]): Promise<readonly SqlRow[]> {
    await this.turn();
    const [, checkpoint] = /^PRAGMA (wal_checkpoint\b.*)/.exec(sql) ?? [];
    if (checkpoint) {
      await this.checkpointer.make(checkpoint);
      return [];
    }
    const rows = await this.onceUnlocked(() => this.rowsOf(sql, params));
    await letOthersIn();
    return rows;
  }

  sync(): Promise<void> {
    return this.checkpointer.syncJournal();
  }

  async close(): Promise<void> {
    if (this.checkpointer.underWay) await this.checkpointer.underWay;
    this.statements.clear();
    await this.checkpointer.stop();
    this.database.close();
  }

  /** What was made of the answer before may have taken long too. */
  private async turn(): Promise<void> {
    await letOthersIn();
    if (this.checkpointer.underWay) await this.checkpointer.underWay;
  }

  /** SQLite itself would wait in the station's own thread, and all links, beacons and windows with it. */
  private setsPatience(sql: string): boolean {
    const [, patience] = /^PRAGMA busy_timeout = (\d+)$/.exec(sql) ?? [];
    if (patience) this.patienceMs = Number(patience);
    return patience !== undefined;
  }

  private async onceUnlocked<T>(run: () => T): Promise<T> {
    const deadline = uptime() + this.patienceMs;
    for (;;) {
      try {
        return run();
      } catch (error) {
        if (!isLocked(error) || uptime() >= deadline) throw error;
        await sleep(LOCKED_RETRY_MS);
      }
    }
  }

  /**
   * Without a WAL journal, which some disks don't allow, a commit waits until nobody reads. Between its attempts a
   * transaction keeps new readers out; a write by itself doesn't, and beside a program that reads all the time it would
   * never get its turn.
   */
  private async change<T>(write: () => T): Promise<T> {
    try {
      return write();
    } catch (error) {
      if (!isLocked(error)) throw error;
    }
    await this.onceUnlocked(() => this.database.exec('BEGIN IMMEDIATE'));
    try {
      const written = write();
      await this.onceUnlocked(() => this.database.exec('COMMIT'));
      return written;
    } catch (error) {
      if (this.database.inTransaction) this.database.exec('ROLLBACK');
      throw error;
    }
  }

  private rowsOf(sql: string, params: readonly SqlValue[]): readonly SqlRow[] {
    const { statement, emptyRow, columns } = this.prepare(sql);
    if (!statement.reader) {
      statement.run(params.map(bindable));
      return [];
    }
    // The binding's own row objects take four times as long: they are hash tables, not objects of one known shape.
    return (statement.all(params.map(bindable)) as SqlValue[][]).map((values) => {
      const row: Record<string, SqlValue> = { ...emptyRow };
      for (let i = 0; i < columns.length; i++) row[columns[i]!] = values[i]!;
      return row;
    });
  }

  private afterWriting(sql: string, changes: number): void {
    // SQLite prepares a kept statement anew when a table has changed, perhaps with other columns.
    if (/^\s*(?:ALTER|CREATE|DROP)\b/i.test(sql)) this.statements.clear();
    this.checkpointer.wrote({ changes, isCommitted: !this.database.inTransaction });
  }

  private prepare(sql: string): KeptStatement {
    const kept = this.statements.get(sql);
    if (kept) {
      this.statements.delete(sql);
      this.statements.set(sql, kept);
      return kept;
    }
    const statement = this.database.prepare(sql);
    if (statement.reader) statement.raw();
    const columns = statement.reader ? statement.columns().map((column) => column.name) : [];
    const prepared = { statement, columns, emptyRow: Object.fromEntries(columns.map((column) => [column, null])) };
    this.statements.set(sql, prepared);
    if (this.statements.size > KEPT_STATEMENTS) {
      const [oldest] = this.statements.keys();
      this.statements.delete(oldest!);
    }
    return prepared;
  }
}

/** Whoever waits for another program, or for a checkpoint, is not overtaken. */
function inOrder(file: SqliteFile): SqliteFile {
  const queue = new TaskQueue();
  return {
    exec: (sql) => queue.run(() => file.exec(sql)),
    run: (sql, params) => queue.run(() => file.run(sql, params)),
    all: (sql, params) => queue.run(() => file.all(sql, params)),
    sync: () => file.sync(),
    close: () => queue.run(() => file.close()),
  };
}

let round: Promise<void> | null = null;
let roundStartedAt = 0;

/**
 * SQLite runs in the station's own thread here, and a chain of statements would keep out whatever arrives on a link
 * until its end: one promise leads to the next, and timers and sockets wait. So now and then the event loop comes round
 * before a statement answers.
 */
async function letOthersIn(): Promise<void> {
  if (!round) {
    roundStartedAt = performance.now();
    round = new Promise((resolve) => {
      setImmediate(() => {
        round = null;
        resolve();
      });
    });
  } else if (performance.now() - roundStartedAt > LONGEST_RUN_MS) {
    await round;
  }
}

function isLocked(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY');
}

// The binding sends every number as a real one, so that 5/2 is 2.5 here and 2 on phones; a BigInt arrives as an integer.
function bindable(value: SqlValue): SqlValue | bigint {
  return Number.isSafeInteger(value) ? BigInt(value as number) : value;
}
