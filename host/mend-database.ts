import { existsSync, renameSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { setImmediate, setTimeout as sleep } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { parseJson } from '../foundation/json';
import { noteApp } from '../foundation/logs/app-log';
import { uptime } from '../foundation/time/uptime';
import { deleteFile } from '../native/files/delete-file';
import { asidePath } from '../native/files/path';
import { takePlace } from '../native/files/take-place';
import type { SqlValue } from '../native/sqlite/api';
import { databasePath } from '../native/sqlite/index.node';
import { KEPT_LOG, KEPT_LOG_KEY, type KeptRows, type KeptTable } from '../native/sqlite/kept-log';
import { DamagedTable, openDamaged } from './damaged-table';

/** Copied first: the disk may have no room for everything once more. */
const DEAREST = ['meta', 'settings', 'threads', 'messages'];
const READ_TOGETHER = 500;
/** The station files what it hears between two of these steps. */
const FETCHED_TOGETHER = 200;
const TRY_EVERY_MS = 1000;
const PATIENCE_MS = 30_000;
/** All of it would keep a station with years of packets off the air for minutes. */
const PLACES_TRIED = 100;

/** Makes a new database of what can be read of a damaged one, but for its log. Answers the name under which that is kept. */
export async function mendDatabase(name: string): Promise<string> {
  const path = databasePath(name);
  await untilReadable(path);
  const aside = asidePath(path, existsSync);
  // Takes the name only when it is done: a power cut meanwhile leaves everything as it was.
  const unfinished = `${path}.unfinished`;
  deleteFile(unfinished);
  const copied: string[] = [];
  let end = 'to its end';
  try {
    await copyReadable(path, unfinished, basename(aside), (table) => copied.push(table));
  } catch (error) {
    end = `until this: ${String(error)}`;
  }
  renameSync(path, aside);
  if (existsSync(`${path}-wal`)) renameSync(`${path}-wal`, `${aside}-wal`);
  deleteFile(`${path}-shm`);
  if (existsSync(unfinished)) await takePlace(unfinished, path);
  const keptAs = basename(aside);
  noteApp('app', `database: it was damaged and is kept as ${keptAs}. Read ${end}: ${copied.join(', ') || 'nothing'}`);
  return keptAs;
}

/**
 * A card that gets too little voltage answers nothing for some seconds. SQLite takes its file for damaged then, and hardly
 * anything of it could be read.
 */
async function untilReadable(path: string): Promise<void> {
  const deadline = uptime() + PATIENCE_MS;
  while (uptime() < deadline) {
    try {
      await readHereAndThere(path);
      return;
    } catch {
      await sleep(TRY_EVERY_MS);
    }
  }
}

async function readHereAndThere(path: string): Promise<void> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    for (let position = 0; position < size; position += Math.ceil(size / PLACES_TRIED)) await file.read({ position });
  } finally {
    await file.close();
  }
}

/** The next rows of a table in a damaged database that is kept; null at its end, and when somebody has deleted the file. */
export function readKept({ file, table, from }: KeptTable): KeptRows | null {
  const path = databasePath(file);
  if (!existsSync(path)) return null;
  const damaged = openDamaged(path);
  try {
    const kept = new DamagedTable(damaged, table);
    const stretch = kept.readOn(from, FETCHED_TOGETHER);
    if (!stretch) return null;
    return { columns: kept.columns, rows: stretch.rows.map((values) => values.map(plainValue)), next: stretch.next };
  } finally {
    damaged.close();
  }
}

function plainValue(value: unknown): SqlValue {
  return typeof value === 'bigint' ? Number(value) : (value as SqlValue);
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
      noteLog(fresh, keptAs, log);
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
function noteLog(fresh: Database.Database, file: string, tables: readonly string[]): void {
  const [noted] = fresh.prepare<[string], { value: string }>('SELECT value FROM meta WHERE key = ?').all(KEPT_LOG_KEY);
  const earlier = parseJson(noted?.value ?? '[]');
  const kept = tables.map((table): KeptTable => ({ file, table, from: 0 }));
  const left = JSON.stringify(Array.isArray(earlier) ? [...earlier, ...kept] : kept);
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

async function copyTable(damaged: Database.Database, fresh: Database.Database, name: string): Promise<number> {
  const table = new DamagedTable(damaged, name);
  const marks = table.columns.map(() => '?');
  const insert = fresh.prepare(
    `INSERT OR IGNORE INTO ${name} (${table.columns.join(', ')}) VALUES (${marks.join(', ')})`,
  );
  const insertAll = fresh.transaction((rows: readonly (readonly unknown[])[]) => {
    let inserted = 0;
    for (const values of rows) inserted += insert.run(values).changes;
    return inserted;
  });
  let copied = 0;
  for (let stretch = table.readOn(0, READ_TOGETHER); stretch; stretch = table.readOn(stretch.next, READ_TOGETHER)) {
    copied += insertAll(stretch.rows);
    // The links go on meanwhile.
    await setImmediate();
  }
  return copied;
}
