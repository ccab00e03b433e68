import { existsSync, statSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { databasePath, sqlite } from './index.node';

test('a busy file takes in its journal while it is open, and closes without one', async () => {
  const path = databasePath('busy.db');
  const file = await sqlite.open('busy.db');
  await file.exec('PRAGMA journal_mode = WAL');
  await file.exec('CREATE TABLE texts (text TEXT)');
  for (let row = 0; row < 1000; row++) await file.run('INSERT INTO texts VALUES (?)', ['x'.repeat(500)]);
  await vi.waitFor(() => expect(statSync(path).size).toBeGreaterThan(100_000), { timeout: 5000 });
  await file.close();
  expect(existsSync(`${path}-wal`)).toBe(false);
});
