import { existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { dataFolder } from '../data-folder';
import { insideFolder } from '../files/path';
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

  async download(url, headers, path) {
    const target = locate(path);
    const part = `${target}.part`;
    const answer = await fetch(url, { headers });
    if (!answer.ok) throw new Error(`The download was answered with status ${answer.status}`);
    await mkdir(dirname(target), { recursive: true, mode: 0o700 });
    try {
      await writeFile(part, Buffer.from(await answer.arrayBuffer()), { mode: 0o600 });
      await rename(part, target);
    } catch (error) {
      await rm(part, { force: true });
      throw error;
    }
    return KEPT_FILES_ADDRESS + path;
  },

  delete: (path) => rm(locate(path), { force: true }),
  list: async (folder) => (existsSync(locate(folder)) ? readdir(locate(folder)) : []),
};

function locate(path: string): string {
  return join(dataFolder(), 'kept', insideFolder(path));
}
