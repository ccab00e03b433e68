import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { holdDataDirectory } from './data-directory';

test('a damaged lock keeps nobody out, and a held one does', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quilvane-lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'host.lock'), 'noise '.repeat(1000));
  const directory = holdDataDirectory(folder);
  directory.noteAddress('http://127.0.0.1:1/');
  expect(() => holdDataDirectory(folder)).toThrow('Another station is running');
  directory.release();
  holdDataDirectory(folder).release();
});
