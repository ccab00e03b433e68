import { base64ToBytes, bytesToBase64 } from '../../foundation/base64';
import { TaskQueue } from '../../foundation/task-queue';
import { sqlite } from '../../native/sqlite';
import type { SqliteFile, SqlRow, SqlValue } from '../../native/sqlite/api';
import { type Arguments, type CommandGroup, forStation } from '../command';
import { mendDatabase, readKept } from '../mend-database';

/** The station's databases, addressed by name alone. Bytes cross as `{ bytes: Base64 }` in both directions. */
export function databaseCommands(): CommandGroup {
  const files = new Map<string, Promise<SqliteFile>>();
  /** A file takes a moment to close, and whoever opened it meanwhile would find it locked. */
  const closings = new TaskQueue();

  async function fileOf(args: Arguments): Promise<SqliteFile> {
    const name = args.text('name');
    const file = files.get(name);
    if (!file) throw new Error(`the database "${name}" is not open`);
    return file;
  }

  function close(name: string): Promise<void> {
    const file = files.get(name);
    files.delete(name);
    return closings.run(async () => (await file)?.close());
  }

  return {
    commands: {
      // Opening a name that is still open means that a station was lost in the middle of its work. Closing the
      // connection that it left behind rolls back its transaction.
      db_open: forStation(async (args) => {
        const name = args.text('name');
        const file = close(name).then(() => sqlite.open(name));
        files.set(name, file);
        await file.catch((error: unknown) => {
          if (files.get(name) === file) files.delete(name);
          throw error;
        });
      }),
      db_execute: forStation(async (args) => (await fileOf(args)).run(args.text('sql'), parameters(args))),
      db_query: forStation(async (args) => {
        const rows = await (await fileOf(args)).all(args.text('sql'), parameters(args));
        return rows.map(sendable);
      }),
      db_sync: forStation(async (args) => (await fileOf(args)).sync()),
      db_close: forStation((args) => close(args.text('name'))),
      db_mend: forStation(async (args) => {
        await close(args.text('name'));
        return mendDatabase(args.text('name'));
      }),
      db_read_kept: forStation((args) => {
        const from = args.integer('from', 0, Number.MAX_SAFE_INTEGER);
        return readKept({ file: args.text('file'), table: args.text('table'), from });
      }),
    },

    async stop() {
      for (const name of [...files.keys()]) await close(name);
      await closings.settled();
    },
  };
}

function parameters(args: Arguments): readonly SqlValue[] {
  return args.list('params').map((value, index) => {
    if (value === null || typeof value === 'number' || typeof value === 'string') return value;
    if (typeof value === 'object' && 'bytes' in value && typeof value.bytes === 'string')
      return base64ToBytes(value.bytes);
    throw new Error(`parameter ${index + 1} is a ${typeof value}, expected a number, a text, null or { bytes }`);
  });
}

type SendableRow = Readonly<Record<string, number | string | null | { readonly bytes: string }>>;

function sendable(row: SqlRow): SendableRow {
  // Few rows hold bytes: the others are handed on as they are.
  if (!Object.values(row).some((value) => value instanceof Uint8Array)) return row as SendableRow;
  return Object.fromEntries(
    Object.entries(row).map(([name, value]) => [
      name,
      value instanceof Uint8Array ? { bytes: bytesToBase64(value) } : value,
    ]),
  );
}
