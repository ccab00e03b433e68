import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { saveForUser } from './user-folders';

const place = mkdtempSync(join(tmpdir(), 'user-folders-'));
const { platform } = process;

beforeAll(() => {
  mkdirSync(join(place, 'programs'));
  vi.stubEnv('HOME', place);
  vi.stubEnv('PATH', `${join(place, 'programs')}:${process.env.PATH}`);
  Object.defineProperty(process, 'platform', { value: 'win32' });
});
afterAll(() => {
  Object.defineProperty(process, 'platform', { value: platform });
  vi.unstubAllEnvs();
  rmSync(place, { recursive: true, force: true });
});

test.skipIf(platform === 'win32')('on Windows pictures go to where OneDrive has moved their folder', async () => {
  const picture = new Uint8Array([1, 2]);
  await saveForUser('pictures', 'Quilvane SSTV', 'one.png', picture);
  expect(readFileSync(join(homedir(), 'Pictures/Quilvane SSTV/one.png'))).toHaveLength(2);

  const shell = join(place, 'programs/powershell.exe');
  writeFileSync(
    shell,
    `#!/bin/sh\ncase "$*" in *MyPictures*) printf '%s\\r\\n' '${place}/OneDrive/Imágenes' ;; esac\n`,
  );
  chmodSync(shell, 0o755);
  await saveForUser('pictures', 'Quilvane SSTV', 'two.png', picture);
  expect(readFileSync(join(place, 'OneDrive/Imágenes/Quilvane SSTV/two.png'))).toHaveLength(2);
});
