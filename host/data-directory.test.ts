/*
 * Takes, contests and releases the lock of a temporary data directory, all in one process, since
 * SQLite keeps two connections apart there as well.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { CannotStart } from './cannot-start';
import { holdDataDirectory, onceStarted } from './data-directory';

test('a damaged lock keeps nobody out, and a held one does, once its station has an address', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quilvane-lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'host.lock'), 'noise '.repeat(1000));
  const directory = holdDataDirectory(folder);
  // Not awaited: the first try runs at once, finds no address and waits half a second. By the next
  // try the address is noted, which ends the waiting with an error.
  const second = onceStarted(() => holdDataDirectory(folder));
  directory.noteAddress('http://127.0.0.1:1/');
  await expect(second).rejects.toMatchObject({ address: 'http://127.0.0.1:1/' });
  directory.release();
  holdDataDirectory(folder).release();
});

test('a folder that lets nothing be deleted keeps nobody from stopping, and is told of in one sentence at the start', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quilvane-lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const directory = holdDataDirectory(folder);
  // A folder can't be deleted as a file: release() passes over that, the next start reports it.
  mkdirSync(join(folder, 'host.address'));
  directory.release();
  expect(() => holdDataDirectory(folder)).toThrow(CannotStart);
});
