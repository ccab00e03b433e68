import { Directory, File, Paths } from 'expo-file-system';
import { insideFolder } from '../files/path';
import type { KeptFiles } from './api';

export const keptFiles: KeptFiles = {
  address(path) {
    const file = locate(path);
    return file.exists ? file.uri : null;
  },

  open: async (path) => keptFiles.address(path),

  async download(url, headers, path) {
    const target = locate(path);
    const part = locate(`${path}.part`);
    target.parentDirectory.create({ intermediates: true, idempotent: true });
    try {
      await File.downloadFileAsync(url, part, { headers: { ...headers }, idempotent: true });
      // Moving a file changes where its object points.
      part.moveSync(target, { overwrite: true });
    } catch (error) {
      const rest = locate(`${path}.part`);
      if (rest.exists) rest.delete();
      throw error;
    }
    return target.uri;
  },

  async delete(path) {
    const file = locate(path);
    if (file.exists) file.delete();
  },

  async list(folder) {
    const directory = new Directory(Paths.document, insideFolder(folder));
    return directory.exists ? directory.list().map(({ name }) => name) : [];
  },
};

function locate(path: string): File {
  return new File(Paths.document, insideFolder(path));
}
