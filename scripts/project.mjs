import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, renameSync, statfsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { Failure } from './command.mjs';

/** The project's folder, whatever folder a command was called from. */
export const PROJECT = fileURLToPath(new URL('..', import.meta.url));

// The page's builder reads this file by itself; the host has to have the same settings.
const SETTINGS = join(PROJECT, '.env');
if (existsSync(SETTINGS)) process.loadEnvFile(SETTINGS);

/** A text that is another one when a build setting has changed. It gives none away: some hold keys. */
export function buildSettings() {
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'));
  return createHash('sha256').update(JSON.stringify(settings.sort())).digest('hex');
}

/** With less than this, something that is built or installed here doesn't fit. */
const LEAST_ROOM = 50e6;

/**
 * Why nothing could be installed or built: for the reason given, unless the disk is full or read-only, or this user may
 * not write here. "sudo npm start" leaves folders behind that belong to the administrator, and npm's own advice is to go
 * on like that.
 */
export function failureHere(reason) {
  const { bavail, bsize } = statfsSync(PROJECT);
  if (bavail * bsize < LEAST_ROOM)
    return new Failure(`The disk is full. Make room for what has to be installed and built in ${PROJECT}`);
  const folders = ['', 'node_modules', 'build', 'build/page', 'build/host', '.expo'].map((name) => join(PROJECT, name));
  const foreign = folders.find((path) => existsSync(path) && refusalOf(path));
  if (!foreign) return new Failure(reason);
  if (refusalOf(foreign) === 'EROFS')
    return new Failure(`The disk is read-only. Nothing can be installed or built in ${PROJECT}`);
  return new Failure(
    `This account may not write to ${foreign}\n` +
      `If the folder is somebody else's, make a copy of your own. If it is yours, this gives it back to you:\n` +
      `sudo chown -R $USER '${PROJECT}'`,
  );
}

/** Why nothing may be written there; null when it may. */
function refusalOf(path) {
  try {
    accessSync(path, constants.W_OK);
    return null;
  } catch ({ code }) {
    return code;
  }
}

/** Windows refuses it for as long as a virus scanner looks at one of the files, and they are new. */
export async function moveFolder(from, to) {
  for (let tries = 1; ; tries++) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (process.platform !== 'win32' || tries === 60) throw error;
    }
    await sleep(1000);
  }
}
