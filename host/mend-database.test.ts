import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { smallFiles } from '../native/files';
import { databasePath } from '../native/sqlite/index.node';
import { onDamage, openDatabase } from '../storage/database';
import { fetchKeptLog } from '../storage/heard/kept-log';
import { lendHostCommands } from '../test/host-bridge';
import { databaseCommands } from './commands/database';
import { mendDatabase } from './mend-database';

const PAGE = 4096;
const ROWS = 5000;
/** Its number, and what stands before its 300 characters. */
const ROW_125 = Buffer.from([125, 4, 0, 0x84, 0x65]);

test('who opens a damaged database anew has all that could be read of it', async () => {
  onTestFinished(lendHostCommands(databaseCommands));
  globalThis.__APRS_DESKTOP__ = { os: 'linux' };
  const found = vi.fn();
  onTestFinished(onDamage(found));

  const whole = await openDatabase('memory.db');
  await whole.execute('CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT)');
  await whole.execute('CREATE TABLE packets (id INTEGER PRIMARY KEY AUTOINCREMENT, raw TEXT)');
  await whole.execute('CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT)');
  await whole.execute('CREATE TABLE changes (key TEXT)');
  await whole.execute('CREATE TRIGGER note AFTER INSERT ON settings BEGIN INSERT INTO changes VALUES (NEW.key); END');
  await whole.execute("INSERT INTO settings VALUES ('callsign', 'Q0OWN')");
  await whole.transaction(async (transaction) => {
    for (let row = 0; row < ROWS; row++)
      await transaction.execute('INSERT INTO packets (raw) VALUES (?)', ['x'.repeat(300)]);
    await transaction.execute('DELETE FROM changes');
  });
  await whole.close();
  const bytes = readFileSync(databasePath('memory.db'));
  for (let at = 20 * PAGE; at < bytes.length; at += 10 * PAGE) bytes.fill(0x5a, at, at + PAGE);
  // The last of the rows that can be read together leads back to the first.
  bytes[bytes.indexOf(ROW_125)] = 0;
  writeFileSync(databasePath('memory.db'), bytes);

  const damaged = await openDatabase('memory.db');
  expect(damaged.mendedFrom).toBeNull();
  vi.spyOn(smallFiles, 'write').mockImplementationOnce(() => {
    throw new Error('EROFS: read-only file system');
  });
  await expect(damaged.query('SELECT * FROM packets')).rejects.toThrow('malformed');
  expect(found).not.toHaveBeenCalled();
  await expect(damaged.query('SELECT * FROM packets')).rejects.toThrow('malformed');
  await expect(damaged.query('SELECT * FROM packets')).rejects.toThrow('malformed');
  expect(found).toHaveBeenCalledOnce();
  await damaged.close();

  const mended = await openDatabase('memory.db');
  expect(mended.mendedFrom).toBe('memory.db.damaged-1');
  expect(await mended.query('SELECT value FROM settings')).toEqual([{ value: 'Q0OWN' }]);
  await mended.execute("INSERT INTO settings VALUES ('units', 'metric')");
  expect(await mended.query('SELECT key FROM changes')).toEqual([{ key: 'units' }]);

  // The station is on the air before it has its log again.
  const { lastInsertRowId } = await mended.execute("INSERT INTO packets (raw) VALUES ('new')");
  expect(lastInsertRowId).toBe(ROWS + 1);
  const fetched = await fetchKeptLog(mended);
  expect(fetched).toBeGreaterThan(ROWS * 0.75);
  expect(await mended.query('SELECT count(*) AS count FROM packets')).toEqual([{ count: fetched + 1 }]);
  expect(await fetchKeptLog(mended)).toBe(0);
  await mended.close();
});

test('a database that the disk does not give for a moment is waited for, and no empty one takes its place', async () => {
  const path = databasePath('away.db');
  const whole = new Database(path);
  whole.exec("CREATE TABLE settings (key TEXT, value TEXT); INSERT INTO settings VALUES ('callsign', 'Q0OWN')");
  whole.close();
  renameSync(path, `${path}-away`);
  setTimeout(() => renameSync(`${path}-away`, path), 300);
  await mendDatabase('away.db');
  const mended = new Database(path);
  expect(mended.prepare('SELECT value FROM settings').pluck().all()).toEqual(['Q0OWN']);
  mended.close();
});
