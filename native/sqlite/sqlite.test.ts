import { setTimeout as sleep } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { SQLITE_CONTRACT } from './contract';
import { sqlite } from './index';
import { databasePath } from './index.node';

test.each(Object.keys(SQLITE_CONTRACT))('%s', (title) => SQLITE_CONTRACT[title]!(sqlite));

test('for a file that another program has locked only those wait who write to it', async () => {
  const file = await sqlite.open('locked.db');
  await file.exec('CREATE TABLE t (a)');
  const other = new Database(databasePath('locked.db'));
  other.exec('BEGIN EXCLUSIVE');
  const written = file.run('INSERT INTO t VALUES (?)', [1]);
  const indexed = file.run('CREATE INDEX IF NOT EXISTS by_a ON t (a)', []);
  await sleep(100);
  other.exec('COMMIT');
  other.close();
  expect(await written).toMatchObject({ changes: 1 });
  await indexed;
  await file.close();
});
