import { readFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, parse } from 'node:path';
import { plainFileName } from '../foundation/plain-file-name';
import { outputOf } from './program-output';

/** What Linux and Windows call the folders that a user may have moved, and what they are called where nobody did. */
const FOLDERS = {
  pictures: { linux: 'XDG_PICTURES_DIR', windows: 'MyPictures', usual: 'Pictures' },
  music: { linux: 'XDG_MUSIC_DIR', windows: 'MyMusic', usual: 'Music' },
} as const;

/** Keeps a copy where the user looks for such files. One of the same name stays: the new one gets a number. */
export async function saveForUser(
  kind: keyof typeof FOLDERS,
  folder: string,
  name: string,
  bytes: Uint8Array,
): Promise<void> {
  const directory = join(await userFolder(kind), plainFileName(folder));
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

async function userFolder(kind: keyof typeof FOLDERS): Promise<string> {
  const { linux, windows, usual } = FOLDERS[kind];
  const chosen = process.platform === 'win32' ? await chosenOnWindows(windows) : chosenOnLinux(linux);
  return chosen ?? join(homedir(), usual);
}

/** On many computers OneDrive has them among its own folders, under names in the user's language. */
async function chosenOnWindows(name: string): Promise<string | null> {
  const question = `[Console]::OutputEncoding = [Text.Encoding]::UTF8; [Environment]::GetFolderPath('${name}')`;
  const args = ['-NoProfile', '-NonInteractive', '-Command', question];
  const folder = await outputOf('powershell.exe', args).catch(() => '');
  return folder.trim() || null;
}

function chosenOnLinux(key: string): string | null {
  const chosen = new RegExp(`^${key}="(\\$HOME)?(/.*)"$`, 'm').exec(chosenFolders());
  return chosen && join(chosen[1] ? homedir() : '/', chosen[2]!);
}

function chosenFolders(): string {
  try {
    return readFileSync(join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs'), 'utf8');
  } catch {
    // Systems without a desktop have no such file.
    return '';
  }
}
