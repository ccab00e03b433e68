import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';

const TRY_EVERY_MS = 50;
const MOST_TRIES = 200;
const SHORT_TRY_MS = 10;
const MOST_SHORT_TRIES = 25;
const HELD = ['EPERM', 'EACCES', 'EBUSY'];

/**
 * Node.js only: gives a file that was just written its name, which an older one may have. Windows refuses that for as long
 * as a virus scanner looks at the new file, or a window reads the old one.
 */
export async function takePlace(written: string, name: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      await rename(written, name);
      return;
    } catch (error) {
      if (!isHeld(error) || tries === MOST_TRIES) throw error;
    }
    await sleep(TRY_EVERY_MS);
  }
}

/** The same for small files, and not for long: the whole station stands still meanwhile. */
export function takePlaceSync(written: string, name: string): void {
  for (let tries = 1; ; tries++) {
    try {
      renameSync(written, name);
      return;
    } catch (error) {
      if (!isHeld(error) || tries === MOST_SHORT_TRIES) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, SHORT_TRY_MS);
  }
}

function isHeld(error: unknown): boolean {
  return process.platform === 'win32' && HELD.includes((error as NodeJS.ErrnoException).code ?? '');
}
