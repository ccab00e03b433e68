import { unlinkSync } from 'node:fs';

const MISSING = ['ENOENT', 'ENOTDIR'];

/**
 * Node.js only: deletes a file, if it is there. On Windows several versions of Node.js 24 have an "rmSync" that finds
 * nothing below a folder whose name has an umlaut, such as that of a user.
 */
export function deleteFile(path: string): void {
  try {
    unlinkSync(path);
  } catch (error) {
    if (!MISSING.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
  }
}
