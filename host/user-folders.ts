import { readFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, parse } from 'node:path';
import { plainFileName } from '../foundation/plain-file-name';

/** What Linux calls the folders whose names are in the user's language, and what they are called without that. */
const FOLDERS = { pictures: ['XDG_PICTURES_DIR', 'Pictures'], music: ['XDG_MUSIC_DIR', 'Music'] } as const;

/** Keeps a copy where the user looks for such files. One of the same name stays: the new one gets a number. */
export async function saveForUser(
  kind: keyof typeof FOLDERS,
  folder: string,
  name: string,
  bytes: Uint8Array,
): Promise<void> {
  const directory = join(userFolder(kind), plainFileName(folder));
  await mkdir(directory, { recursive: true });
  const { name: stem, ext } = parse(plainFileName(name));
  for (let number = 1; ; number++) {
    const file = join(directory, `${stem}${number === 1 ? '' : ` (${number})`}${ext}`);
    try {
      await writeFile(file, bytes, { flag: 'wx' });
      return;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

function userFolder(kind: keyof typeof FOLDERS): string {
  const [key, usual] = FOLDERS[kind];
  const chosen = new RegExp(`^${key}="(\\$HOME)?(/.*)"$`, 'm').exec(chosenFolders());
  return chosen ? join(chosen[1] ? homedir() : '/', chosen[2]!) : join(homedir(), usual);
}

function chosenFolders(): string {
  try {
    return readFileSync(join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs'), 'utf8');
  } catch {
    // Systems without a desktop have no such file.
    return '';
  }
}
