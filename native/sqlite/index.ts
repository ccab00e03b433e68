import { openDatabaseAsync, type SQLiteDatabase, type SQLiteExecuteAsyncResult } from 'expo-sqlite';
import { TaskQueue } from '../../foundation/task-queue';
import { checkDatabaseName, type ExecuteResult, type Sqlite, type SqliteFile, type SqlRow, type SqlValue } from './api';

/** Phones and the browser alike: there the database lies in the page's private files and a worker reads it. */
export const sqlite: Sqlite = {
  async open(name) {
    checkDatabaseName(name);
    // A shared connection would end for everybody as soon as one of its users closed it.
    return new ExpoSqliteFile(await openDatabaseAsync(name, { useNewConnection: true }));
  },
};

class ExpoSqliteFile implements SqliteFile {
  private readonly database: SQLiteDatabase;
  /** The library prepares, steps and finalizes in separate turns, and another statement could come in between. */
  private readonly statements = new TaskQueue();

  constructor(database: SQLiteDatabase) {
    this.database = database;
  }

  exec(sql: string): Promise<void> {
    return this.statements.run(() => this.database.execAsync(sql));
  }

  run(sql: string, params: readonly SqlValue[]): Promise<ExecuteResult> {
    return this.statements.run(() =>
      this.execute(sql, params, async ({ changes, lastInsertRowId }) => ({ changes, lastInsertRowId })),
    );
  }

  all(sql: string, params: readonly SqlValue[]): Promise<readonly SqlRow[]> {
    return this.statements.run(() => this.execute(sql, params, (result) => result.getAllAsync()));
  }

  /** Here every commit waits for the disk by itself. */
  async sync(): Promise<void> {}

  close(): Promise<void> {
    return this.statements.run(() => this.database.closeAsync());
  }

  private async execute<T>(
    sql: string,
    params: readonly SqlValue[],
    read: (result: SQLiteExecuteAsyncResult<SqlRow>) => Promise<T>,
  ): Promise<T> {
    const statement = await this.database.prepareAsync(sql);
    try {
      return await read(await statement.executeAsync<SqlRow>([...params]));
    } finally {
      // SQLite repeats the failure of a statement when it is finalized, and in a browser without saying what it was.
      await statement.finalizeAsync().catch(() => undefined);
    }
  }
}
