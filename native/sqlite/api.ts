/** What can be bound to a "?" in a statement. */
export type SqlValue = number | string | null | Uint8Array;

/** One result row: column name or alias to value. */
export type SqlRow = Readonly<Record<string, SqlValue>>;

export interface ExecuteResult {
  /** The rows that the statement changed. */
  readonly changes: number;
  readonly lastInsertRowId: number;
}

/** One open database file of the platform. Statements run in the order in which they were given. */
export interface SqliteFile {
  /** Runs a text without parameters and result: pragmas, BEGIN, COMMIT, ROLLBACK. */
  exec(sql: string): Promise<void>;
  run(sql: string, params: readonly SqlValue[]): Promise<ExecuteResult>;
  all(sql: string, params: readonly SqlValue[]): Promise<readonly SqlRow[]>;
  /** Ends when all that was committed before is on the disk, where no power cut takes it away. Statements go on meanwhile. */
  sync(): Promise<void>;
  close(): Promise<void>;
}

export interface Sqlite {
  /** Opens a database by its bare file name in the platform's folder for the app's databases. */
  open(name: string): Promise<SqliteFile>;
}

/** A name may come from a command of the host: anything that could lead out of the databases' folder is refused. */
export function checkDatabaseName(name: string): void {
  if (!/^[\w-][\w.-]*$/.test(name)) throw new Error(`"${name}" is not a database name: expected a bare file name`);
}
