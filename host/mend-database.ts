import { existsSync, renameSync, rmSync } from 'node:fs';
import { basename } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { parseJson } from '../foundation/json';
import { noteApp } from '../foundation/logs/app-log';
import { asidePath } from '../native/files/path';
import type { SqlValue } from '../native/sqlite/api';
import { databasePath } from '../native/sqlite/index.node';
import { KEPT_LOG, KEPT_LOG_KEY, type KeptRows, type KeptTable } from '../native/sqlite/kept-log';

/** Copied first: the disk may have no room for everything once more. */
const DEAREST = ['meta', 'settings', 'threads', 'messages'];
const READ_TOGETHER = 500;
/** The station files what it hears between two of these steps. */
const FETCHED_TOGETHER = 200;

/** Makes a new database of what can be read of a damaged one, but for its log. Answers the name under which that is kept. */
export async function mendDatabase(name: string): Promise<string> {
  const path = databasePath(name);
  const aside = asidePath(path, existsSync);
  // Takes the name only when it is done: a power cut meanwhile leaves everything as it was.
  const unfinished = `${path}.unfinished`;
  rmSync(unfinished, { force: true });
  const copied: string[] = [];
  let end = 'to its end';
  try {
    await copyReadable(path, unfinished, basename(aside), (table) => copied.push(table));
  } catch (error) {
    end = `until this: ${String(error)}`;
  }
  renameSync(path, aside);
  if (existsSync(`${path}-wal`)) renameSync(`${path}-wal`, `${aside}-wal`);
  rmSync(`${path}-shm`, { force: true });
  if (existsSync(unfinished)) renameSync(unfinished, path);
  const keptAs = basename(aside);
  noteApp('app', `database: it was damaged and is kept as ${keptAs}. Read ${end}: ${copied.join(', ') || 'nothing'}`);
  return keptAs;
}

/** The next rows of a table in a damaged database that is kept; null at its end, and when somebody has deleted the file. */
export function readKept({ file, table, from }: KeptTable): KeptRows | null {
  const path = databasePath(file);
  if (!existsSync(path)) return null;
  const damaged = openDamaged(path);
  try {
    const select = selectRows(damaged, table);
    const stretch = readOn(select, from, FETCHED_TOGETHER);
    if (!stretch) return null;
    const [, ...columns] = select.columns().map(({ name }) => name);
    return { columns, rows: stretch.rows.map(([, ...values]) => values.map(plainValue)), next: stretch.next };
  } finally {
    damaged.close();
  }
}

function plainValue(value: unknown): SqlValue {
  return typeof value === 'bigint' ? Number(value) : (value as SqlValue);
}

function openDamaged(path: string): Database.Database {
  const damaged = new Database(path);
  // Has SQLite read on where a part of the schema or the end of the file is missing.
  damaged.unsafeMode().pragma('writable_schema = ON');
  damaged.defaultSafeIntegers();
  return damaged;
}

async function copyReadable(
  from: string,
  to: string,
  keptAs: string,
  onCopied: (table: string) => void,
): Promise<void> {
  const damaged = openDamaged(from);
  const fresh = new Database(to);
  try {
    // Rows may refer to others that are lost.
    fresh.pragma('foreign_keys = OFF');
    fresh.pragma('synchronous = OFF');
    const parts = readSchema(damaged);
    const tables = parts.filter(({ type }) => type === 'table');
    for (const { sql } of tables) fresh.exec(sql);
    try {
      const names = tables.map(({ name }) => name);
      for (const table of inOrder(names)) {
        if (!KEPT_LOG.includes(table)) onCopied(`${table} ${await copyTable(damaged, fresh, table)}`);
      }
      // Numbers that were given away stay so, or a new packet would be taken for a lost one.
      fresh.exec('DELETE FROM sqlite_sequence');
      await copyTable(damaged, fresh, 'sqlite_sequence');
      const log = KEPT_LOG.filter((table) => names.includes(table));
      noteLog(
        fresh,
        log.map((table) => ({ file: keptAs, table, from: 0 })),
      );
    } finally {
      // Only now: the triggers note changes, and these were none. What is written last has the disk take all of it.
      fresh.pragma('synchronous = FULL');
      for (const { type, sql } of parts) if (type !== 'table') fresh.exec(sql);
    }
  } finally {
    damaged.close();
    fresh.close();
  }
}

/** What an earlier damaged file still holds comes first. */
function noteLog(fresh: Database.Database, tables: readonly KeptTable[]): void {
  const [noted] = fresh.prepare<[string], { value: string }>('SELECT value FROM meta WHERE key = ?').all(KEPT_LOG_KEY);
  const earlier = parseJson(noted?.value ?? '[]');
  const left = JSON.stringify(Array.isArray(earlier) ? [...earlier, ...tables] : tables);
  fresh.prepare('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)').run(KEPT_LOG_KEY, left);
}

interface SchemaPart {
  readonly type: string;
  readonly name: string;
  readonly sql: string;
}

function readSchema(database: Database.Database): readonly SchemaPart[] {
  const own = "sql IS NOT NULL AND name NOT LIKE 'sqlite_%'";
  return database.prepare<[], SchemaPart>(`SELECT type, name, sql FROM sqlite_master WHERE ${own}`).all();
}

function inOrder(tables: readonly string[]): readonly string[] {
  return [...new Set([...DEAREST, ...tables])].filter((table) => tables.includes(table));
}

async function copyTable(damaged: Database.Database, fresh: Database.Database, table: string): Promise<number> {
  const select = selectRows(damaged, table);
  const names = select.columns().map(({ name }) => name);
  const marks = names.slice(1).map(() => '?');
  const insert = fresh.prepare(
    `INSERT OR IGNORE INTO ${table} (${names.slice(1).join(', ')}) VALUES (${marks.join(', ')})`,
  );
  const insertAll = fresh.transaction((rows: readonly Row[]) => {
    let inserted = 0;
    for (const [, ...values] of rows) inserted += insert.run(values).changes;
    return inserted;
  });
  let copied = 0;
  for (let stretch = readOn(select, 0); stretch; stretch = readOn(select, stretch.next)) {
    copied += insertAll(stretch.rows);
    // The links go on meanwhile.
    await setImmediate();
  }
  return copied;
}

/** The place of a row, and its values. */
type Row = readonly [place: bigint, ...values: unknown[]];
type RowSelection = Database.Statement<[number, number], Row>;

function selectRows(damaged: Database.Database, table: string): RowSelection {
  return damaged
    .prepare<[number, number], Row>(`SELECT rowid, * FROM ${table} WHERE rowid >= ? ORDER BY rowid LIMIT ?`)
    .raw();
}

interface Stretch {
  readonly rows: readonly Row[];
  /** Where to read on. */
  readonly next: number;
}

/** The first rows from a place on that don't lie in damaged pages; null when there are no more. */
function readOn(select: RowSelection, start: number, most = READ_TOGETHER): Stretch | null {
  const read = (from: number, count: number) => {
    try {
      return select.all(from, count);
    } catch {
      return null;
    }
  };
  let from = start;
  for (let together = most; from < Number.MAX_SAFE_INTEGER; ) {
    const rows = read(from, together);
    if (rows?.length === 0) return null;
    // The last row's number may be damaged itself, and lead back to rows that have been read.
    if (rows) return { rows, next: Math.max(from, Number(rows.at(-1)![0])) + 1 };
    if (together > 1) {
      together = Math.floor(together / 2);
    } else {
      const next = endOfGap(from, (place) => read(place, 1) !== null);
      if (next === null) return null;
      from = next;
    }
  }
  return null;
}

/** The first place behind a damaged one that can be read. A gap may be one row or half of the table. */
function endOfGap(damaged: number, isReadable: (place: number) => boolean): number | null {
  let [last, step] = [damaged, 1];
  while (!isReadable(last + step)) {
    last += step;
    step *= 2;
    if (last + step > Number.MAX_SAFE_INTEGER) return null;
  }
  let first = last + step;
  while (first - last > 1) {
    const middle = Math.floor((last + first) / 2);
    if (isReadable(middle)) first = middle;
    else last = middle;
  }
  return first;
}
