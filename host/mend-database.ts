import { existsSync, renameSync, rmSync } from 'node:fs';
import { basename } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { noteApp } from '../foundation/logs/app-log';
import { asidePath } from '../native/files/path';
import { databasePath } from '../native/sqlite/index.node';

/** Copied first: the disk may have no room for everything once more. */
const DEAREST = ['meta', 'settings', 'threads', 'messages'];
const READ_TOGETHER = 500;

/** Makes a new database of what can be read of a damaged one. Answers the name under which that is kept. */
export async function mendDatabase(name: string): Promise<string> {
  const path = databasePath(name);
  // Takes the name only when it is done: a power cut meanwhile leaves everything as it was.
  const unfinished = `${path}.unfinished`;
  rmSync(unfinished, { force: true });
  const copied: string[] = [];
  let end = 'to its end';
  try {
    await copyReadable(path, unfinished, (table) => copied.push(table));
  } catch (error) {
    end = `until this: ${String(error)}`;
  }
  const keptAs = setAside(path);
  if (existsSync(unfinished)) renameSync(unfinished, path);
  noteApp('app', `database: it was damaged and is kept as ${keptAs}. Read ${end}: ${copied.join(', ') || 'nothing'}`);
  return keptAs;
}

function setAside(path: string): string {
  const aside = asidePath(path, existsSync);
  renameSync(path, aside);
  if (existsSync(`${path}-wal`)) renameSync(`${path}-wal`, `${aside}-wal`);
  rmSync(`${path}-shm`, { force: true });
  return basename(aside);
}

async function copyReadable(from: string, to: string, onCopied: (table: string) => void): Promise<void> {
  const damaged = new Database(from);
  const fresh = new Database(to);
  try {
    // Has SQLite read on where a part of the schema or the end of the file is missing.
    damaged.unsafeMode().pragma('writable_schema = ON');
    damaged.defaultSafeIntegers();
    // Rows may refer to others that are lost.
    fresh.pragma('foreign_keys = OFF');
    fresh.pragma('synchronous = OFF');
    const parts = readSchema(damaged);
    const tables = parts.filter(({ type }) => type === 'table');
    for (const { sql } of tables) fresh.exec(sql);
    try {
      for (const table of inOrder(tables.map(({ name }) => name))) {
        onCopied(`${table} ${await copyTable(damaged, fresh, table)}`);
      }
      // Numbers that were given away stay so, or a new packet would be taken for a lost one.
      fresh.exec('DELETE FROM sqlite_sequence');
      await copyTable(damaged, fresh, 'sqlite_sequence');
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
  const select = damaged.prepare<[number, number], Row>(
    `SELECT rowid, * FROM ${table} WHERE rowid >= ? ORDER BY rowid LIMIT ?`,
  );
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
  for (const rows of readableRows(select.raw())) {
    copied += insertAll(rows);
    // The links go on meanwhile.
    await setImmediate();
  }
  return copied;
}

/** The place of a row, and its values. */
type Row = readonly [place: bigint, ...values: unknown[]];

/** All rows of a table but those in damaged pages, some at a time. */
function* readableRows(select: Database.Statement<[number, number], Row>): Generator<readonly Row[]> {
  const read = (from: number, count: number) => {
    try {
      return select.all(from, count);
    } catch {
      return null;
    }
  };
  let from = 0;
  for (let together = READ_TOGETHER; from < Number.MAX_SAFE_INTEGER; ) {
    const rows = read(from, together);
    if (rows?.length === 0) return;
    if (rows) {
      yield rows;
      // The last row's number may be damaged itself, and lead back to rows that have been read.
      from = Math.max(from, Number(rows.at(-1)![0])) + 1;
      together = READ_TOGETHER;
    } else if (together > 1) {
      together = Math.floor(together / 2);
    } else {
      const next = endOfGap(from, (place) => read(place, 1) !== null);
      if (next === null) return;
      from = next;
    }
  }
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
