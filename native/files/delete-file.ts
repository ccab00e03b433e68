import { lstatSync, readdirSync, rmdirSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';

const MISSING = ['ENOENT', 'ENOTDIR'];

/**
 * Node.js only: deletes a file, if it is there. On Windows several versions of Node.js 24 have an "rmSync" that finds
 * nothing below a folder whose name has an umlaut, such as that of a user.
 */
export function deleteFile(path: string): void {
  ifThere(() => unlinkSync(path));
}

/** The same for a folder with all that is in it. Of a link, what it leads to stays. */
export function deleteFolder(path: string): void {
  ifThere(() => {
    if (!lstatSync(path).isDirectory()) return unlinkSync(path);
    for (const name of readdirSync(path)) deleteFolder(join(path, name));
    rmdirSync(path);
  });
}

function ifThere(remove: () => void): void {
  try {
    remove();
  } catch (error) {
    if (!MISSING.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
  }
}
