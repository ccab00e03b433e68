/*
 * Puts the driver through the shared contract, then lets further better-sqlite3 connections play
 * another program that locks or reads the same file. `databasePath` has to name the very file that
 * `sqlite` opens, or the locks would hold nothing up.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { SQLITE_CONTRACT } from './contract';
import { sqlite } from './index';
import { databasePath } from './index.node';

test.each(Object.keys(SQLITE_CONTRACT))('%s', (title) => SQLITE_CONTRACT[title]!(sqlite));

test.each(['EXCLUSIVE', 'IMMEDIATE'])(
  'for a file that another program has locked only statements wait, in their order: %s',
  async (lock) => {
    const file = await sqlite.open('locked.db');
    await file.exec('DROP TABLE IF EXISTS t');
    await file.exec('CREATE TABLE t (a)');
    const other = new Database(databasePath('locked.db'));
    other.exec(`BEGIN ${lock}`);
    // None of the four is awaited yet, so they queue up behind the lock. Under IMMEDIATE others
    // may still read, and only the queue keeps the SELECT behind the insert.
    const indexed = file.run('CREATE INDEX IF NOT EXISTS by_a ON t (a)', []);
    const written = file.run('INSERT INTO t VALUES (?)', [1]);
    const read = file.all('SELECT a FROM t', []);
    const closed = file.close();
    await sleep(100);
    other.exec('COMMIT');
    other.close();
    await indexed;
    expect(await written).toMatchObject({ changes: 1 });
    expect(await read).toEqual([{ a: 1 }]);
    await closed;
  },
);

test('without a WAL journal, a write lets nobody new read while it waits for those who do', async () => {
  const file = await sqlite.open('read.db');
  await file.exec('CREATE TABLE t (a)');
  // With a timeout of 0, `next` fails at once instead of waiting for the lock.
  const [reader, next] = [new Database(databasePath('read.db')), new Database(databasePath('read.db'), { timeout: 0 })];
  reader.exec('BEGIN; SELECT * FROM t');
  const written = file.run('INSERT INTO t VALUES (?)', [1]);
  // By now the write has failed once and waits at its COMMIT, which shuts out new readers.
  await sleep(100);
  expect(() => next.exec('SELECT * FROM t')).toThrow('locked');
  reader.close();
  expect(await written).toMatchObject({ changes: 1 });
  next.close();
  await file.close();
});
