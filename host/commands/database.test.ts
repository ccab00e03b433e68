/*
 * Drives the database commands through the entrances for the station and for windows, on one file.
 * The tests share that file and build on each other in order: the first files a row, the second
 * finds it still there, the third deletes it and the last closes the name.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { CommandTable } from '../command-table';
import { databaseCommands } from './database';

vi.unmock('../../native/sqlite/checkpointer');

const table = new CommandTable();
table.add(databaseCommands());
afterAll(() => table.stop());

const { invoke } = table.forStation;
const name = 'log.db';
const execute = (sql: string, params: readonly unknown[] = []) => invoke('db_execute', { name, sql, params });
const query = (sql: string) => invoke('db_query', { name, sql, params: [] });

test('files and finds values, with bytes as Base64', async () => {
  await invoke('db_open', { name });
  await execute('PRAGMA journal_mode = WAL');
  await execute('CREATE TABLE heard (at REAL, text TEXT, raw BLOB)');
  const params = [1.5, null, { bytes: 'AP8H' }];
  expect(await execute('INSERT INTO heard VALUES (?, ?, ?)', params)).toEqual({ changes: 1, lastInsertRowId: 1 });
  // `typeof` is asked of SQLite itself, to show that the bytes were stored as a blob and not as
  // their Base64 text.
  expect(await query('SELECT *, typeof(raw) AS type FROM heard')).toEqual([
    { at: 1.5, text: null, raw: { bytes: 'AP8H' }, type: 'blob' },
  ]);
});

test('opening an open name rolls back what the lost station had begun', async () => {
  await execute('BEGIN IMMEDIATE');
  await execute('DELETE FROM heard');
  await invoke('db_open', { name });
  expect(await query('SELECT count(*) AS n FROM heard')).toEqual([{ n: 1 }]);
  // This would fail if the connection left behind still held its write lock or its transaction.
  await execute('BEGIN IMMEDIATE');
  await execute('ROLLBACK');
});

test('opening a name that is being closed waits for the end of that', async () => {
  // From its first checkpoint on, a file takes a moment to close.
  await query('PRAGMA wal_checkpoint(TRUNCATE)');
  await execute('BEGIN IMMEDIATE');
  // Not awaited, so that the opening below comes while the file is still closing.
  const closed = invoke('db_close', { name });
  await invoke('db_open', { name });
  // Works only if the late end of the closing leaves the newly opened file in place under its
  // name.
  await execute('DELETE FROM heard');
  await closed;
  expect(await query('SELECT count(*) AS n FROM heard')).toEqual([{ n: 0 }]);
});

test('a name that leads out of the data directory opens nothing, and windows get no SQL at all', async () => {
  await expect(invoke('db_open', { name: '../log.db' })).rejects.toThrow('not a database name');
  await expect(table.forWindows.invoke('db_query', { name, sql: 'SELECT 1', params: [] })).rejects.toThrow(
    'not for windows',
  );
  await invoke('db_close', { name });
  await expect(query('SELECT 1')).rejects.toThrow('"log.db" is not open');
});
