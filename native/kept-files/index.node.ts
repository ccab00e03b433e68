import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { dataFolder } from '../data-folder';
import { insideFolder } from '../files/path';
import { takePlace } from '../files/take-place';
import type { KeptFiles } from './api';

/** Where the host shows the kept files to its windows. Nothing else lies in this folder. */
export const KEPT_FILES_ADDRESS = '/kept/';

/** Where a file lies that a window names, or null where the name leads elsewhere. */
export function keptFilePath(path: string): string | null {
  try {
    return locate(path);
  } catch {
    return null;
  }
}

export const keptFiles: KeptFiles = {
  address: (path) => (existsSync(locate(path)) ? KEPT_FILES_ADDRESS + path : null),
  open: async (path) => keptFiles.address(path),
  read,
  fetch: (address) => read(address.slice(KEPT_FILES_ADDRESS.length)),

  async write(path, bytes) {
    const target = locate(path);
    const part = `${target}.part`;
    await mkdir(dirname(target), { recursive: true, mode: 0o700 });
    try {
      await writeFile(part, bytes, { mode: 0o600 });
      await takePlace(part, target);
    } catch (error) {
      await rm(part, { force: true });
      throw error;
    }
  },

  async download(url, headers, path) {
    const answer = await fetch(url, { headers });
    if (!answer.ok) throw new Error(`The download was answered with status ${answer.status}`);
    await keptFiles.write(path, new Uint8Array(await answer.arrayBuffer()));
    return KEPT_FILES_ADDRESS + path;
  },

  delete: (path) => rm(locate(path), { force: true }),
  list: async (folder) => (existsSync(locate(folder)) ? readdir(locate(folder)) : []),
};

async function read(path: string) {
  const file = locate(path);
  // A Buffer's "slice" shares its memory, unlike that of the bytes that everybody else hands out.
  return existsSync(file) ? new Uint8Array(await readFile(file)) : null;
}

function locate(path: string): string {
  return join(dataFolder(), 'kept', insideFolder(path));
}
