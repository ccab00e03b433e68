import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { keptFiles } from '../kept-files/index.node';
import { smallFiles } from './index.node';

vi.mock('node:fs/promises', async (original) => {
  const files = await original<typeof import('node:fs/promises')>();
  return { ...files, rename: vi.fn(files.rename) };
});
vi.mock('node:fs', async (original) => {
  const files = await original<typeof import('node:fs')>();
  return { ...files, renameSync: vi.fn(files.renameSync) };
});

const { platform } = process;
const pretend = (value: string) => Object.defineProperty(process, 'platform', { value });
const refusal = (code: string) => Object.assign(new Error(), { code });

afterEach(() => pretend(platform));

test('a picture that a virus scanner looks at is kept once it lets go', async () => {
  pretend('win32');
  for (const code of ['EBUSY', 'EPERM']) vi.mocked(rename).mockRejectedValueOnce(refusal(code));
  await keptFiles.write('sstv/live.png', new Uint8Array([1, 2]));
  expect(await keptFiles.read('sstv/live.png')).toEqual(new Uint8Array([1, 2]));
});

test('a small file is kept although a virus scanner looks at it for a tenth of a second', () => {
  pretend('win32');
  const letsGoAt = performance.now() + 100;
  const really = vi.mocked(renameSync).getMockImplementation()!;
  vi.mocked(renameSync).mockImplementation((from, to) => {
    if (performance.now() < letsGoAt) throw refusal('EBUSY');
    really(from, to);
  });
  smallFiles.write('documents', 'drafts.json', '{}');
  expect(smallFiles.read('documents', 'drafts.json')).toBe('{}');
});
