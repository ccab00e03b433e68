import { Directory, File, Paths } from 'expo-file-system';
import type { FileFolder, FillSmallFiles, SmallFiles } from './api';
import { asidePath, insideFolder } from './path';

/**
 * A new text is written under the first name, and takes the second one when it is whole. The platform replaces a file by
 * deleting the old one and then moving the new one, so an app that dies in between leaves the new one under that name.
 */
const UNFINISHED = '.unfinished';
const WHOLE = '.whole';

export const smallFiles: SmallFiles = {
  exists: (folder, path) => locate(folder, path).exists,

  read(folder, path) {
    const file = locate(folder, path);
    return file.exists ? file.textSync() : null;
  },

  write(folder, path, text) {
    const file = new File(root(folder), insideFolder(path) + UNFINISHED);
    file.create({ intermediates: true, overwrite: true });
    file.write(text);
    file.moveSync(new File(root(folder), path + WHOLE), { overwrite: true });
    file.moveSync(new File(root(folder), path), { overwrite: true });
  },

  append(folder, path, text) {
    const file = locate(folder, path);
    if (!file.exists) file.create({ intermediates: true });
    file.write(text, { append: true });
  },

  delete(folder, path) {
    const file = locate(folder, path);
    if (file.exists) file.delete();
  },

  setAside(folder, path) {
    const file = locate(folder, path);
    if (!file.exists) return null;
    const aside = asidePath(path, (taken) => locate(folder, taken).exists);
    file.moveSync(locate(folder, aside));
    return aside;
  },

  list(folder, path) {
    const directory = new Directory(root(folder), ...(path === '' ? [] : [insideFolder(path)]));
    if (!directory.exists) return [];
    const files = directory.list().filter((entry) => entry instanceof File && !entry.name.endsWith(UNFINISHED));
    return [...new Set(files.map(({ name }) => (name.endsWith(WHOLE) ? name.slice(0, -WHOLE.length) : name)))];
  },
};

export const fillSmallFiles: FillSmallFiles = async () => {};

function locate(folder: FileFolder, path: string): File {
  const file = new File(root(folder), insideFolder(path));
  const whole = new File(root(folder), path + WHOLE);
  if (whole.exists) {
    if (file.exists) whole.delete();
    else whole.moveSync(new File(root(folder), path));
  }
  return file;
}

function root(folder: FileFolder): Directory {
  return folder === 'documents' ? Paths.document : Paths.cache;
}
