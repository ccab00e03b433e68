import { rename } from 'node:fs/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { keptFiles } from '../kept-files/index.node';

vi.mock('node:fs/promises', async (original) => {
  const files = await original<typeof import('node:fs/promises')>();
  return { ...files, rename: vi.fn(files.rename) };
});

const { platform } = process;
const pretend = (value: string) => Object.defineProperty(process, 'platform', { value });

afterEach(() => pretend(platform));

test('a picture that a virus scanner looks at is kept once it lets go', async () => {
  pretend('win32');
  for (const code of ['EBUSY', 'EPERM']) vi.mocked(rename).mockRejectedValueOnce(Object.assign(new Error(), { code }));
  await keptFiles.write('sstv/live.png', new Uint8Array([1, 2]));
  expect(await keptFiles.read('sstv/live.png')).toEqual(new Uint8Array([1, 2]));
});
