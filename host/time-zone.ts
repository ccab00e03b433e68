import { outputOf } from './program-output';

const ASK_EVERY_MS = 60_000;
/** On Windows it takes a process to ask. */
const ASK_WINDOWS_EVERY_MS = 10 * 60_000;

/**
 * Keeps to the time zone of the computer, which may travel while the station runs. Node.js asks for it once, and again
 * when this variable changes, also from nothing to nothing.
 */
export function followTimeZone(): void {
  if (process.env.TZ !== undefined) return;
  if (process.platform === 'win32') setInterval(askWindows, ASK_WINDOWS_EVERY_MS);
  else setInterval(() => delete process.env.TZ, ASK_EVERY_MS);
}

/** There Node.js takes a zone from the variable, and never asks again itself. One that has just started has asked. */
async function askWindows(): Promise<void> {
  const question = 'Intl.DateTimeFormat().resolvedOptions().timeZone';
  const zone = (await outputOf(process.execPath, ['-p', question]).catch(() => '')).trim();
  if (zone === '') return;
  process.env.TZ = zone;
  // Programs that the station starts are to ask for themselves.
  delete process.env.TZ;
}
