/*
 * Keeps files in the app's document folder and uses their URIs as addresses. Both write and
 * download go through takePlace, which fills a ".part" file and moves it over the target once it
 * is whole, so readers of the path don't meet half a file.
 */
import { Directory, File, Paths } from 'expo-file-system';
import { insideFolder } from '../files/path';
import type { KeptFiles } from './api';

export const keptFiles: KeptFiles = {
  address(path) {
    const file = locate(path);
    return file.exists ? file.uri : null;
  },

  open: async (path) => keptFiles.address(path),

  read: (path) => bytesOf(locate(path)),
  fetch: (address) => bytesOf(new File(address)),

  write: (path, bytes) =>
    takePlace(path, async (part) => {
      part.create({ overwrite: true });
      part.write(bytes);
    }),

  async download(url, headers, path) {
    // idempotent lets the download replace a ".part" file that an interrupted one left behind.
    await takePlace(path, (part) => File.downloadFileAsync(url, part, { headers: { ...headers }, idempotent: true }));
    return locate(path).uri;
  },

  async delete(path) {
    const file = locate(path);
    // A file that doesn't exist counts as deleted.
    if (file.exists) file.delete();
  },

  async list(folder) {
    const directory = new Directory(Paths.document, insideFolder(folder));
    return directory.exists ? directory.list().map(({ name }) => name) : [];
  },
};

async function bytesOf(file: File) {
  return file.exists ? file.bytes() : null;
}

/** Fills a file beside the one that is meant, and then gives it that one's name. */
async function takePlace(path: string, fill: (part: File) => Promise<unknown>): Promise<void> {
  const target = locate(path);
  const part = locate(`${path}.part`);
  target.parentDirectory.create({ intermediates: true, idempotent: true });
  try {
    await fill(part);
    // Moving a file changes where its object points.
    part.moveSync(target, { overwrite: true });
  } catch (error) {
    // Located anew, because part may point at the target by now, and deleting that would remove
    // the finished file.
    const rest = locate(`${path}.part`);
    if (rest.exists) rest.delete();
    throw error;
  }
}

function locate(path: string): File {
  return new File(Paths.document, insideFolder(path));
}
