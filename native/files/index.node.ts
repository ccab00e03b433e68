import {
  appendFileSync,
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { dataFolder } from '../data-folder';
import type { FileFolder, FillSmallFiles, SmallFiles } from './api';
import { deleteFile } from './delete-file';
import { asidePath, insideFolder } from './path';
import { takePlaceSync } from './take-place';

// Logs hold what was heard and said, and documents hold credentials: nobody else on the machine may read them.
const OWNER_FOLDER = 0o700;
const OWNER_FILE = 0o600;

/** What a new text is written to before it takes the file's name. A crash may leave one behind; the next write takes it over. */
const UNFINISHED = '.unfinished';

export const smallFiles: SmallFiles = {
  exists: (folder, path) => existsSync(locate(folder, path)),

  read(folder, path) {
    try {
      return readFileSync(locate(folder, path), 'utf8');
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
  },

  write(folder, path, text, { mayBeLost = folder === 'cache' } = {}) {
    const target = locate(folder, path);
    makeFolderOf(target);
    const unfinished = target + UNFINISHED;
    const file = openSync(unfinished, 'w', OWNER_FILE);
    try {
      writeFileSync(file, text);
      // Without this a power cut can leave the new name on an empty file. Logs are not worth the wait.
      if (!mayBeLost) fsyncSync(file);
    } finally {
      closeSync(file);
    }
    takePlaceSync(unfinished, target);
  },

  append(folder, path, text) {
    const target = locate(folder, path);
    try {
      appendFileSync(target, text, { mode: OWNER_FILE });
    } catch (error) {
      if (!isMissing(error)) throw error;
      makeFolderOf(target);
      appendFileSync(target, text, { mode: OWNER_FILE });
    }
  },

  delete: (folder, path) => deleteFile(locate(folder, path)),

  setAside(folder, path) {
    if (!smallFiles.exists(folder, path)) return null;
    const aside = asidePath(path, (taken) => smallFiles.exists(folder, taken));
    takePlaceSync(locate(folder, path), locate(folder, aside));
    return aside;
  },

  list(folder, path) {
    try {
      return readdirSync(path === '' ? join(dataFolder(), folder) : locate(folder, path), { withFileTypes: true })
        .filter((entry) => entry.isFile() && !entry.name.endsWith(UNFINISHED))
        .map((entry) => entry.name);
    } catch (error) {
      if (isMissing(error)) return [];
      throw error;
    }
  },
};

export const fillSmallFiles: FillSmallFiles = async () => {};

function locate(folder: FileFolder, path: string): string {
  return join(dataFolder(), folder, insideFolder(path));
}

function makeFolderOf(file: string): void {
  mkdirSync(dirname(file), { recursive: true, mode: OWNER_FOLDER });
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT';
}
