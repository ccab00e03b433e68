import { beforeEach, expect, test, vi } from 'vitest';
import type { OutsideFiles, PickedFolder } from '../../native/outside-files/api';
import { openRadioFileOutside, pickRadioFile, saveRadioFileToFolder, shareRadioFile } from './file-sharing';
import { radioFileUri, saveRadioFileBytes } from './transfers/file-storage';

/** A device that notes what leaves the app, and with it the names. */
const device = vi.hoisted(() => ({
  left: [] as string[],
  folder: null as PickedFolder | null,
  hasViewer: true,
  size: null as number | null,
}));

// Vitest lifts this call above the imports, which is why device has to come from vi.hoisted.
vi.mock('../../native/outside-files', () => {
  const outsideFiles: OutsideFiles = {
    canShare: () => true,
    savesToDownloads: () => false,
    writeForSharing: async (name, bytes) => ({
      uri: '',
      share: async (_, title) => {
        // A byte array in a template prints as decimals with commas, so the bytes 1 and 2 end the
        // entry as "1,2".
        device.left.push(`shared ${name} "${title}" ${bytes}`);
        return 'shared';
      },
      open: async () => device.hasViewer,
      discard() {},
    }),
    pickFolder: async () => device.folder,
    pickFile: async () => ({
      name: 'a/b',
      mimeType: 'text/plain',
      size: device.size,
      uri: null,
      text: async () => '',
      bytes: async () => new Uint8Array(3),
    }),
  };
  return { outsideFiles };
});

const files = { address: radioFileUri };
const FILE = { id: 'in:1', name: '../a:b.txt', mimeType: 'text/plain' };

beforeEach(async () => {
  // The size isn't reset here, since the last test alone picks files and sets it in each row.
  Object.assign(device, { left: [], folder: null, hasViewer: true });
  await saveRadioFileBytes(FILE.id, Uint8Array.of(1, 2));
});

test('a stored file leaves under a name that leads nowhere', async () => {
  expect(await shareRadioFile(files, FILE)).toBe('done');
  // Nothing in ".." is replaced by an underscore, yet it is no usable file name, so the fallback
  // "file" is taken. The share title keeps the name as it was sent.
  expect(await shareRadioFile(files, { ...FILE, name: '..' })).toBe('done');
  expect(device.left).toEqual(['shared .._a_b.txt "../a:b.txt" 1,2', 'shared file ".." 1,2']);
  // No bytes were saved under this key, so the copy is never made and nothing is shared.
  expect(await shareRadioFile(files, { ...FILE, id: 'in:2' })).toBe('gone');
});

test('a file that no app shows is offered to all of them', async () => {
  expect(await openRadioFileOutside(files, FILE)).toBe('done');
  // The viewer took the file, so the share sheet wasn't reached.
  expect(device.left).toHaveLength(0);
  device.hasViewer = false;
  expect(await openRadioFileOutside(files, FILE)).toBe('done');
  expect(device.left).toHaveLength(1);
});

test('a file is saved to the folder that is picked', async () => {
  expect(await saveRadioFileToFolder(files, FILE)).toBe('canceled');
  const write = async (bytes: unknown) => void device.left.push(String(bytes));
  const create = async (name: string) => {
    device.left.push(name);
    return { name, open: async () => ({ write, close: async () => {} }) };
  };
  device.folder = { name: 'Radio', downloads: false, create };
  expect(await saveRadioFileToFolder(files, FILE)).toBe('done');
  expect(device.left).toEqual(['.._a_b.txt', '1,2']);
  // The folder is picked, but creating the file rejects, and that has to come back as a result and
  // not as an exception.
  device.folder = { ...device.folder, create: () => Promise.reject(new Error('the disk is full')) };
  expect(await saveRadioFileToFolder(files, FILE)).toBe('failed');
});

test.each([
  [null, { name: 'a-b.txt', mimeType: 'text/plain', bytes: new Uint8Array(3) }],
  [3, { name: 'a-b.txt', mimeType: 'text/plain', bytes: new Uint8Array(3) }],
  [4, { name: 'a-b.txt', size: 4, tooBig: true }],
])('of a file of %s bytes it reads 3 at most', async (size, picked) => {
  // With the limit at 3, an unknown size can't be checked and is read, 3 is not over it, and 4 is
  // turned down with its size and no bytes.
  device.size = size;
  expect(await pickRadioFile(3)).toEqual(picked);
});
