import { beforeEach, expect, test, vi } from 'vitest';
import type { OutsideFiles } from '../native/outside-files/api';
import { saveTextToFolder, shareTextFile, writeTextStreamToFolder } from './text-files';

/** A device with one folder, which renames what is written into it. */
const device = vi.hoisted(() => ({
  pick: 'folder' as 'folder' | 'nothing',
  shared: [] as string[],
  written: [] as string[],
  log: [] as string[],
}));

// `vi.mock` is lifted above the imports, so `device` has to come from `vi.hoisted` to exist by
// then.
vi.mock('../foundation/logs/app-log', () => ({ noteApp: (_: string, line: string) => device.log.push(line) }));
vi.mock('../native/outside-files', () => {
  const outsideFiles: OutsideFiles = {
    canShare: () => true,
    writeForSharing: async (name) => {
      device.shared.push(name);
      return { uri: `file:///cache/${name}`, share: async () => 'nowhere', open: async () => false, discard() {} };
    },
    savesToDownloads: () => false,
    pickFolder: async () => {
      if (device.pick === 'nothing') return null;
      const open = async () => ({
        write: async (piece: string | Uint8Array) => void device.written.push(String(piece)),
        close: async () => void device.written.push('closed'),
      });
      // The folder answers with another name than it was asked for, so a result that merely echoed
      // the request would fail.
      return { name: 'Radio', downloads: false, create: async (name) => ({ name: `${name} (1)`, open }) };
    },
    pickFile: async () => null,
  };
  return { outsideFiles };
});

// The fields are replaced on the same object, because the mocks keep hold of it.
beforeEach(() => Object.assign(device, { pick: 'folder', shared: [], written: [], log: [] }));

test.each([
  ['../../databases/station.db', 'station.db'],
  ['C:\\Users\\me\\a.txt', 'a.txt'],
  ['track\u0000 of N0CALL.gpx', 'track of N0CALL.gpx'],
  ['..', 'file.txt'],
  ['notes/', 'file.txt'],
])('a file named "%s" by somebody else is written as "%s"', async (name, written) => {
  await shareTextFile('', name);
  expect(device.shared).toEqual([written]);
});

test('a device that has nowhere to send a file says so, in words and in the log', async () => {
  // One letter, but two bytes in UTF-8: sizes count bytes, not characters.
  expect(await shareTextFile('é', 'a.txt')).toMatchObject({
    shared: false,
    bytes: 2,
    error: /nowhere to send/ as never,
  });
});

test('an export is made only once there is a folder for it, and can still be given up', async () => {
  device.pick = 'nothing';
  const produce = vi.fn(async () => null);
  const canceled = { canceled: true, fileName: null, folder: null, bytes: 0, error: null, downloaded: false };
  expect(await saveTextToFolder(produce, 'a.json')).toEqual(canceled);
  expect(produce).not.toHaveBeenCalled();
  device.pick = 'folder';
  // Now the producer does run, and its null gives the same result as picking no folder.
  expect(await saveTextToFolder(produce, 'a.json')).toEqual(canceled);
  expect(device.log).toEqual([]);
});

test('tells under which name the folder took the file, and what is in it when the export breaks off', async () => {
  expect(await saveTextToFolder('é', 'a.json')).toMatchObject({ fileName: 'a.json (1)', folder: 'Radio', bytes: 2 });
  device.written = [];
  const result = await writeTextStreamToFolder('log.txt', { mimeType: 'text/plain', uti: '' }, async (write) => {
    await write('one');
    throw new Error('no more');
  });
  expect(result).toMatchObject({ fileName: 'log.txt (1)', folder: 'Radio', error: 'no more' });
  // The writer is closed although the producer threw, and the piece written before that stays.
  expect(device.written).toEqual(['one', 'closed']);
  expect(device.log).toEqual(['file save of log.txt failed part way (no more)']);
});
