import { rename } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';

const TRY_EVERY_MS = 50;
const MOST_TRIES = 200;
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
      const isHeld = process.platform === 'win32' && HELD.includes((error as NodeJS.ErrnoException).code ?? '');
      if (!isHeld || tries === MOST_TRIES) throw error;
    }
    await sleep(TRY_EVERY_MS);
  }
}
