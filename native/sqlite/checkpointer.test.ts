/*
 * Runs the real checkpoint thread on files in WAL mode and judges it from outside: by file and
 * journal sizes, the order of answers, timer turns and the heap. A checkpoint asked for through
 * `all` is handed to that thread and answered when it is done, so its effect can be measured on
 * the next line. Each test has a file name of its own, and closing the file also ends its thread.
 */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import Database from 'better-sqlite3';
import { expect, test, vi } from 'vitest';
import { databasePath, sqlite } from './index.node';

// Vitest lifts this above the imports, so the driver gets the real module even where a setup mocks
// it.
vi.unmock('./checkpointer');

test('a busy file takes in its journal while it is open, and closes without one', async () => {
  const path = databasePath('busy.db');
  const file = await sqlite.open('busy.db');
  // There is no journal yet, and syncing must then simply return.
  await file.sync();
  await file.exec('PRAGMA journal_mode = WAL');
  await file.exec('CREATE TABLE texts (text TEXT)');
  // Each insert counts as one write, like the two `exec` calls before it, so insert 1498 reaches
  // the 1500 that start a checkpoint unasked.
  for (let row = 0; row < 2000; row++) await file.run('INSERT INTO texts VALUES (?)', ['x'.repeat(500)]);
  await file.sync();
  await vi.waitFor(() => expect(statSync(path).size).toBeGreaterThan(100_000));
  await file.close();
  // SQLite deletes the journal with the last connection, so the thread's must be closed too.
  expect(existsSync(`${path}-wal`)).toBe(false);
});

test('what a program that reads the file keeps in the journal is taken in once it has read', async () => {
  const path = databasePath('read-meanwhile.db');
  const file = await sqlite.open('read-meanwhile.db');
  await file.exec('PRAGMA journal_mode = WAL');
  await file.exec('CREATE TABLE texts (text TEXT)');
  const reader = new Database(path);
  // BEGIN alone reads nothing; the SELECT fixes what this reader sees, and the checkpoint can't go
  // past that.
  reader.exec('BEGIN; SELECT * FROM texts');
  await file.run('INSERT INTO texts VALUES (?)', ['x'.repeat(200_000)]);
  const sizes: number[] = [];
  // The driver writes nothing between the two rounds, yet the second must not be skipped as having
  // nothing new.
  for (const end of [() => {}, () => reader.close()]) {
    end();
    await file.all('PRAGMA wal_checkpoint(PASSIVE)', []);
    sizes.push(statSync(path).size);
  }
  expect(sizes[0]).toBeLessThan(100_000);
  expect(sizes[1]).toBeGreaterThan(200_000);
  await file.close();
});

test('statements keep their order while the journal is taken in, and timers run', async () => {
  const file = await sqlite.open('order.db');
  await file.exec('PRAGMA journal_mode = WAL');
  await file.exec('CREATE TABLE texts (id INTEGER PRIMARY KEY, text TEXT)');
  let turns = 0;
  const timer = setInterval(() => turns++, 1);
  const counts: Promise<unknown>[] = [];
  for (let row = 1; row <= 4000; row++) {
    void file.run('INSERT INTO texts VALUES (?, ?)', [row, 'x'.repeat(500)]);
    if (row % 100 === 0) counts.push(file.all('SELECT max(id) AS last, count(*) AS count FROM texts', []));
  }
  // Index 0 stands for rows 1 to 100, index 39 for all 4000; a query that overtook an insert would
  // find fewer.
  const expected = counts.map((_, index) => [{ last: (index + 1) * 100, count: (index + 1) * 100 }]);
  expect(await Promise.all(counts)).toEqual(expected);
  expect(turns).toBeGreaterThan(0);
  clearInterval(timer);
  await file.close();
});

test('timers run while an index over many rows is made', async () => {
  const file = await sqlite.open('index.db');
  await file.exec('PRAGMA journal_mode = WAL');
  await file.exec('CREATE TABLE texts (text TEXT)');
  await file.run(
    `WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 300000)
     INSERT INTO texts SELECT i || ' of them' FROM numbers`,
    [],
  );
  // The insert's 300,000 changes have started a checkpoint already; waiting here leaves only the
  // index to be timed.
  await file.all('PRAGMA wal_checkpoint(PASSIVE)', []);
  let turns = 0;
  const timer = setInterval(() => turns++, 1);
  await file.run('CREATE INDEX IF NOT EXISTS by_text ON texts (text)', []);
  clearInterval(timer);
  expect(turns).toBeGreaterThan(10);
  expect(await file.all("SELECT name FROM sqlite_master WHERE type = 'index'", [])).toEqual([{ name: 'by_text' }]);
  await file.close();
});

test('the journal has begun anew before the station writes again, which would wait for the disk', async () => {
  const file = await sqlite.open('anew.db');
  await file.exec('PRAGMA journal_mode = WAL');
  await file.exec('CREATE TABLE texts (text TEXT)');
  // The first 32 bytes are the journal's header, whose salts change when it begins anew.
  const beginning = () => readFileSync(`${databasePath('anew.db')}-wal`).toString('hex', 0, 32);
  const before = beginning();
  await file.all('PRAGMA wal_checkpoint(PASSIVE)', []);
  const after = beginning();
  expect(after).not.toBe(before);
  await file.run('INSERT INTO texts VALUES (?)', ['x']);
  expect(beginning()).toBe(after);
  await file.close();
});

test('a long transaction leaves no long journal behind', async () => {
  const file = await sqlite.open('long.db');
  await file.exec('PRAGMA journal_mode = WAL');
  // Must come before the first checkpoint, since the thread is given the limit when it starts.
  await file.exec('PRAGMA journal_size_limit = 100000');
  await file.exec('CREATE TABLE texts (text TEXT)');
  await file.run('INSERT INTO texts VALUES (?)', ['x'.repeat(1_000_000)]);
  await file.all('PRAGMA wal_checkpoint(PASSIVE)', []);
  expect(statSync(`${databasePath('long.db')}-wal`).size).toBeLessThanOrEqual(100_000);
  await file.close();
});

test('a station that runs for weeks carries nothing of the checkpoints that it has made', async () => {
  const file = await sqlite.open('weeks.db');
  await file.exec('PRAGMA journal_mode = WAL');
  setFlagsFromString('--expose-gc');
  // The flag only affects contexts made after it, hence a new one to take `gc` from.
  const collectGarbage: () => void = runInNewContext('gc');
  const heapAfter = async (checkpoints: number) => {
    for (let i = 0; i < checkpoints; i++) await file.all('PRAGMA wal_checkpoint(PASSIVE)', []);
    collectGarbage();
    return process.memoryUsage().heapUsed;
  };
  // The first 100 pay for the thread and other one-time costs, which would otherwise count as
  // growth.
  const before = await heapAfter(100);
  const bytesEach = ((await heapAfter(5000)) - before) / 5000;
  expect(bytesEach).toBeLessThan(100);
  await file.close();
});
