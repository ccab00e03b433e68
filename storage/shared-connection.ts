import { ReleasedDatabaseError } from '../foundation/released-database-error';
import type { SqliteFile } from '../native/sqlite/api';
import type { ExecuteResult, SqlDatabase, SqlRow, SqlValue } from './sql';

const BUSY_RETRY_MS = 250;

export interface ConnectionOptions {
  /** Tries once more what has failed for no reason of its own. */
  readonly retries?: boolean;
  readonly mendedFrom?: string | null;
  /** The browser has closed the storage under the running page. */
  readonly isLost?: () => boolean;
  readonly onFailure: (error: unknown) => void;
}

/** Runs statements and whole transactions one after another, in the order in which they were asked for. */
export class SharedConnection implements SqlDatabase {
  readonly mendedFrom: string | null;
  private readonly file: SqliteFile;
  private readonly retries: boolean;
  private readonly isLost: () => boolean;
  private readonly onFailure: (error: unknown) => void;
  private last: Promise<unknown> = Promise.resolve();
  private closing: Promise<void> | null = null;
  private retired = false;

  constructor(file: SqliteFile, options: ConnectionOptions) {
    const { retries = false, mendedFrom = null, isLost = () => false, onFailure } = options;
    this.file = file;
    this.retries = retries;
    this.mendedFrom = mendedFrom;
    this.isLost = isLost;
    this.onFailure = onFailure;
  }

  execute(sql: string, params: readonly SqlValue[] = []): Promise<ExecuteResult> {
    return this.inTurn(() => this.retryBusy(() => this.run(sql, params)));
  }

  query(sql: string, params: readonly SqlValue[] = []): Promise<readonly SqlRow[]> {
    return this.inTurn(() => this.retryBusy(() => this.all(sql, params)));
  }

  transaction<T>(body: (transaction: SqlDatabase) => Promise<T>): Promise<T> {
    return this.inTurn(async () => {
      await this.retryBusy(() => this.file.exec('BEGIN IMMEDIATE'));
      const handle = new TransactionHandle(this);
      try {
        const value = await body(handle);
        await this.file.exec('COMMIT');
        return value;
      } catch (error) {
        // A failed commit may have ended the transaction already; the first failure is the one to tell.
        await this.file.exec('ROLLBACK').catch(() => undefined);
        throw error;
      } finally {
        handle.end();
      }
    });
  }

  /** Not in turn with the statements: those that come now needn't wait for the disk. */
  sync(): Promise<void> {
    return this.file.sync();
  }

  close(): Promise<void> {
    this.closing ??= this.inTurn(() => this.file.close());
    return this.closing;
  }

  retire(): Promise<void> {
    const closed = this.close();
    this.retired = true;
    return closed;
  }

  run(sql: string, params: readonly SqlValue[]): Promise<ExecuteResult> {
    return this.retryPreparing(() => this.file.run(sql, params));
  }

  all(sql: string, params: readonly SqlValue[]): Promise<readonly SqlRow[]> {
    return this.retryPreparing(() => this.file.all(sql, params));
  }

  private inTurn<T>(operation: () => Promise<T>): Promise<T> {
    if (this.retired || this.isLost()) return Promise.reject(new ReleasedDatabaseError());
    const result = this.last.then(operation);
    this.last = result.catch(this.onFailure);
    return result;
  }

  private async retryBusy<T>(operation: () => Promise<T>): Promise<T> {
    try {
      return await operation();
    } catch (error) {
      if (!this.retries || !isBusy(error)) throw error;
      await new Promise((resolve) => setTimeout(resolve, BUSY_RETRY_MS));
      return operation();
    }
  }

  private async retryPreparing<T>(operation: () => Promise<T>): Promise<T> {
    try {
      return await operation();
    } catch (error) {
      if (!this.retries || !failedToPrepare(error)) throw error;
      return operation();
    }
  }
}

/** Sends statements past the queue, which its transaction holds, and refuses them once the transaction has ended. */
class TransactionHandle implements SqlDatabase {
  private readonly connection: Pick<SharedConnection, 'run' | 'all'>;
  private ended = false;

  constructor(connection: Pick<SharedConnection, 'run' | 'all'>) {
    this.connection = connection;
  }

  async execute(sql: string, params: readonly SqlValue[] = []): Promise<ExecuteResult> {
    this.requireLive();
    return this.connection.run(sql, params);
  }

  async query(sql: string, params: readonly SqlValue[] = []): Promise<readonly SqlRow[]> {
    this.requireLive();
    return this.connection.all(sql, params);
  }

  async transaction<T>(body: (transaction: SqlDatabase) => Promise<T>): Promise<T> {
    this.requireLive();
    return body(this);
  }

  end(): void {
    this.ended = true;
  }

  private requireLive(): void {
    if (this.ended) throw new Error('SQL transaction handle used after it ended');
  }
}

function isBusy(error: unknown): boolean {
  return error instanceof Error && /database is locked/i.test(error.message);
}

// On phones a statement now and then fails to prepare for no reason of its own. A null reference inside the binding
// means that its connection is gone, which no second try mends.
function failedToPrepare(error: unknown): boolean {
  return error instanceof Error && /prepare(?:Async|Sync)/.test(error.message) && !/NullPointer/.test(error.message);
}
