/*
 * Checks how leases share one connection per database file, how transactions, retries and reloads
 * order the statements, and how these reach the built-in SQLite or a desktop host. Spies on the
 * real sqlite module count or break its calls, while the desktop test puts a bridge of its own
 * into the globals. Connections are kept by name in module state, so the tests on the built-in
 * SQLite take fresh names.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { HostBridge } from '../foundation/desktop';
import { readAppLog } from '../foundation/logs/app-log';
import { sqlite } from '../native/sqlite';
import { closeAllForReload, openDatabase, statementKind } from './database';
import type { DatabaseLease, SqlDatabase } from './sql';

let files = 0;
const freshName = () => `connection-${++files}.db`;

async function openWithTable(name = freshName()): Promise<DatabaseLease> {
  const database = await openDatabase(name);
  // UNIQUE gives the retry test an error that has nothing to do with a lock.
  await database.execute('CREATE TABLE notes (text TEXT UNIQUE)');
  return database;
}

async function notesIn(database: SqlDatabase): Promise<unknown[]> {
  return (await database.query('SELECT text FROM notes ORDER BY rowid')).map((row) => row.text);
}

const add = (database: SqlDatabase, text: string) => database.execute('INSERT INTO notes VALUES (?)', [text]);

afterEach(() => {
  vi.restoreAllMocks();
  delete globalThis.__APRS_BRIDGE__;
  globalThis.__APRS_DESKTOP__ = undefined;
});

test('shares one connection until the last lease is closed, and refuses latecomers', async () => {
  const open = vi.spyOn(sqlite, 'open');
  const name = freshName();
  // The second call comes while the first is still opening and has to join that opening.
  const [first, second] = await Promise.all([openDatabase(name), openDatabase(name)]);
  expect(open).toHaveBeenCalledTimes(1);
  await first.execute('CREATE TABLE notes (text TEXT)');
  await first.close();
  // Closing twice must give back one lease only. Counted twice, the leases would go from 2 to 0
  // and the connection would close under `second`.
  await first.close();
  expect(await notesIn(second)).toEqual([]);
  await second.close();

  await expect(first.query('SELECT * FROM notes')).rejects.toThrow('already closed');
  await expect(first.transaction(async () => {})).rejects.toThrow('already closed');
  const refusals = readAppLog().filter((line) => line.includes('handle closed'));
  // Two calls were refused, but a lease logs just its first refusal.
  expect(refusals).toHaveLength(1);
  expect(refusals[0]).toContain(
    'database: a statement (SELECT notes) came for a handle closed 0 s ago and was refused.',
  );
});

test('a transaction is whole or nothing, and others wait for its end', async () => {
  const database = await openWithTable();
  let kept: SqlDatabase | undefined;
  const failing = database.transaction(async (transaction) => {
    kept = transaction;
    await add(transaction, 'lost');
    // The inner error isn't caught in the outer body, so it ends both, and 'lost' goes along with
    // 'lost too'.
    await transaction.transaction(async (inner) => {
      await add(inner, 'lost too');
      throw new Error('changed my mind');
    });
  });
  // Asked while the transaction is under way and not awaited yet: run in between, it would see
  // 'lost'.
  const seen = notesIn(database);
  await expect(failing).rejects.toThrow('changed my mind');
  expect(await seen).toEqual([]);
  await expect(add(kept!, 'late')).rejects.toThrow('SQL transaction handle used after it ended');

  const filing = database.transaction(async (transaction) => {
    await add(transaction, 'one');
    // The pause leaves the connection idle between the two inserts, where a query that didn't wait
    // would find 'one' alone.
    await new Promise((resolve) => setTimeout(resolve, 5));
    await add(transaction, 'two');
  });
  const after = notesIn(database);
  await filing;
  expect(await after).toEqual(['one', 'two']);
  await database.close();
});

test('tries a locked database once more after a moment', async () => {
  // Opened directly to get hold of the file object whose `run` is spied on. The mocked `open` then
  // hands out this same file, whatever name is asked for.
  const file = await sqlite.open(freshName());
  const locked = new Error('SQLITE_BUSY: Database is locked');
  vi.spyOn(sqlite, 'open').mockResolvedValue(file);
  const run = vi.spyOn(file, 'run');
  const database = await openDatabase(freshName());

  run.mockRejectedValueOnce(locked);
  await database.execute('CREATE TABLE notes (text TEXT UNIQUE)');
  // Two failures use up the first try and the only repeat, so the error reaches the caller, after
  // a pause that the elapsed time proves.
  run.mockRejectedValueOnce(locked).mockRejectedValueOnce(locked);
  const start = performance.now();
  await expect(add(database, 'a')).rejects.toThrow('is locked');
  expect(performance.now() - start).toBeGreaterThan(240);
  await add(database, 'a');
  const calls = run.mock.calls.length;
  await expect(add(database, 'a')).rejects.toThrow('UNIQUE');
  // A broken UNIQUE rule would fail again just the same, so it must cost one call and no repeat.
  expect(run.mock.calls.length - calls).toBe(1);
  await database.close();
});

test('before a reload everything asked is written, and nothing after it', async () => {
  const name = freshName();
  const old = await openWithTable(name);
  // Not awaited, so that the insert is still pending when the closing begins.
  const asked = add(old, 'in time');
  await closeAllForReload();
  await asked;
  // This lease was never closed itself; the refusal comes from the retired connection behind it.
  await expect(add(old, 'too late')).rejects.toThrow('already closed');
  const next = await openDatabase(name);
  expect(await notesIn(next)).toEqual(['in time']);
  await next.close();
});

test('an opening that fails leaves nothing behind', async () => {
  const name = freshName();
  vi.spyOn(sqlite, 'open').mockRejectedValueOnce(new Error('disk is gone'));
  // Both callers share one opening and fail with it, though `open` is broken only once. The entry
  // must then be forgotten, or the third call below would get the same old failure.
  const both = [openDatabase(name), openDatabase(name)];
  await expect(both[0]).rejects.toThrow('disk is gone');
  await expect(both[1]).rejects.toThrow('disk is gone');
  await (await openDatabase(name)).close();
});

test('a chain of statements lets timers and sockets in between', async () => {
  const database = await openWithTable();
  let rounds = 0;
  const timer = setInterval(() => rounds++, 1);
  const end = Date.now() + 150;
  // Awaiting promises that are already settled never gives timers a turn. Without a break between
  // statements, `rounds` would stay 0.
  while (Date.now() < end) await database.query('SELECT 1');
  clearInterval(timer);
  expect(rounds).toBeGreaterThan(0);
  await database.close();
});

test('on the desktop the host runs the statements, and a closed file is closed before it is opened again', async () => {
  const commands: string[] = [];
  const invoke: HostBridge['invoke'] = async (command, args) => {
    // A command is noted when it finishes, and closing takes longest. An opening that didn't wait
    // for it would be noted first.
    await new Promise((resolve) => setTimeout(resolve, command === 'db_close' ? 10 : 0));
    commands.push(command);
    // Sends the arguments back in the result, so that the test can see what reached the host.
    if (command === 'db_execute') return { changes: 1, lastInsertRowId: 1, args };
    return command === 'db_query' ? [{ picture: { bytes: 'AP8H' }, name: 'a' }] : null;
  };
  globalThis.__APRS_BRIDGE__ = { invoke, listen: async () => () => {} };
  globalThis.__APRS_DESKTOP__ = { os: 'linux' };

  const first = await openDatabase('host.db');
  // Bytes cross the bridge as base64 in a `bytes` field: 0, 255, 7 becomes AP8H, and the query
  // below turns it back. Null passes unchanged.
  expect(await first.execute('INSERT', [new Uint8Array([0, 255, 7]), null])).toMatchObject({
    args: { name: 'host.db', sql: 'INSERT', params: [{ bytes: 'AP8H' }, null] },
  });
  expect(await first.query('SELECT')).toEqual([{ picture: new Uint8Array([0, 255, 7]), name: 'a' }]);
  // Forgets the commands of the first opening, so that the list starts with the close.
  commands.length = 0;
  const closing = first.close();
  const second = await openDatabase('host.db');
  await closing;
  expect(commands.slice(0, 2)).toEqual(['db_close', 'db_open']);
  await second.close();
});

// The alias `p`, IF EXISTS and the quotes are skipped. A text that starts with a parenthesis has
// no verb to show and falls back to 'statement'.
test.each([
  ['  select * from packets p', 'SELECT packets'],
  ['PRAGMA journal_mode = WAL', 'PRAGMA'],
  ['DROP TABLE IF EXISTS "old"', 'DROP old'],
  ['(select 1)', 'statement'],
])('describes "%s" for the log', (sql, kind) => expect(statementKind(sql)).toBe(kind));
