import { Directory, File, Paths } from 'expo-file-system';
import type { FileFolder, FillSmallFiles, SmallFiles } from './api';
import { asidePath, insideFolder } from './path';

/** What a new text is written to before it takes the file's name. */
const UNFINISHED = '.unfinished';

export const smallFiles: SmallFiles = {
  exists: (folder, path) => locate(folder, path).exists,

  read(folder, path) {
    const file = locate(folder, path);
    return file.exists ? file.textSync() : null;
  },

  write(folder, path, text) {
    const target = locate(folder, path);
    const unfinished = locate(folder, path + UNFINISHED);
    unfinished.create({ intermediates: true, overwrite: true });
    unfinished.write(text);
    unfinished.moveSync(target, { overwrite: true });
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
    return directory
      .list()
      .filter((entry) => entry instanceof File && !entry.name.endsWith(UNFINISHED))
      .map((entry) => entry.name);
  },
};

export const fillSmallFiles: FillSmallFiles = async () => {};

function locate(folder: FileFolder, path: string): File {
  return new File(root(folder), insideFolder(path));
}

function root(folder: FileFolder): Directory {
  return folder === 'documents' ? Paths.document : Paths.cache;
}
