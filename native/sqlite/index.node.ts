import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database, { type Statement } from 'better-sqlite3';
import { dataFolder } from '../data-folder';
import { checkDatabaseName, type ExecuteResult, type Sqlite, type SqliteFile, type SqlRow, type SqlValue } from './api';

export const sqlite: Sqlite = {
  async open(name) {
    return new BetterSqliteFile(databasePath(name));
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

class BetterSqliteFile implements SqliteFile {
  private readonly database: Database.Database;
  private readonly statements = new Map<string, Statement>();

  constructor(path: string) {
    this.database = new Database(path);
  }

  async exec(sql: string): Promise<void> {
    this.database.exec(sql);
  }

  async run(sql: string, params: readonly SqlValue[]): Promise<ExecuteResult> {
    const { changes, lastInsertRowid } = this.prepare(sql).run(params.map(bindable));
    return { changes, lastInsertRowId: Number(lastInsertRowid) };
  }

  async all(sql: string, params: readonly SqlValue[]): Promise<readonly SqlRow[]> {
    const statement = this.prepare(sql);
    if (statement.reader) return statement.all(params.map(bindable)) as SqlRow[];
    statement.run(params.map(bindable));
    return [];
  }

  async close(): Promise<void> {
    this.statements.clear();
    this.database.close();
  }

  private prepare(sql: string): Statement {
    const kept = this.statements.get(sql);
    if (kept) {
      this.statements.delete(sql);
      this.statements.set(sql, kept);
      return kept;
    }
    const statement = this.database.prepare(sql);
    this.statements.set(sql, statement);
    if (this.statements.size > KEPT_STATEMENTS) {
      const [oldest] = this.statements.keys();
      this.statements.delete(oldest!);
    }
    return statement;
  }
}

// The binding sends every number as a real one, so that 5/2 is 2.5 here and 2 on phones; a BigInt arrives as an integer.
function bindable(value: SqlValue): SqlValue | bigint {
  return Number.isSafeInteger(value) ? BigInt(value as number) : value;
}
