import { base64ToBytes, bytesToBase64 } from '../foundation/base64';
import { invoke } from '../foundation/desktop';
import type { ExecuteResult, SqliteFile, SqlRow, SqlValue } from '../native/sqlite/api';
import type { KeptRows, KeptTable } from '../native/sqlite/kept-log';

/** True for what SQLite says of a file that a disk or a power cut has damaged. */
export function isDamage(error: unknown): boolean {
  return (
    error instanceof Error && /image is malformed|malformed database schema|is not a database$/.test(error.message)
  );
}

/** Makes a new database of what can be read of a damaged one. Answers the name under which that is kept. */
export async function mendHostFile(name: string): Promise<string> {
  return (await invoke('db_mend', { name })) as string;
}

/** The next rows of a table in a damaged database; null at its end. */
export async function readKeptRows({ file, table, from }: KeptTable): Promise<KeptRows | null> {
  return (await invoke('db_read_kept', { file, table, from })) as KeptRows | null;
}

/** A database that the desktop host holds open, reached through its commands. */
export async function openHostFile(name: string): Promise<SqliteFile> {
  await invoke('db_open', { name });
  return {
    async exec(sql) {
      await invoke('db_execute', { name, sql, params: [] });
    },
    async run(sql, params) {
      return (await invoke('db_execute', { name, sql, params: params.map(sendable) })) as ExecuteResult;
    },
    async all(sql, params) {
      return received((await invoke('db_query', { name, sql, params: params.map(sendable) })) as readonly HostRow[]);
    },
    async sync() {
      await invoke('db_sync', { name });
    },
    async close() {
      await invoke('db_close', { name });
    },
  };
}

/** Commands carry JSON, so bytes travel as Base64. */
interface SentBytes {
  readonly bytes: string;
}

type HostRow = Readonly<Record<string, Exclude<SqlValue, Uint8Array> | SentBytes>>;

function sendable(value: SqlValue): HostRow[string] {
  return value instanceof Uint8Array ? { bytes: bytesToBase64(value) } : value;
}

function received(rows: readonly HostRow[]): readonly SqlRow[] {
  const columns = Object.keys(rows[0] ?? {});
  const isSent = (row: HostRow) => columns.some((column) => typeof row[column] === 'object' && row[column] !== null);
  return rows.map((row) => (isSent(row) ? withBytes(row) : (row as SqlRow)));
}

function withBytes(row: HostRow): SqlRow {
  return Object.fromEntries(
    Object.entries(row).map(([column, cell]) => [
      column,
      typeof cell === 'object' && cell !== null ? base64ToBytes(cell.bytes) : cell,
    ]),
  );
}
