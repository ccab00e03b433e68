import { statSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { uptime } from '../foundation/time/uptime';
import { CannotStart } from './cannot-start';
import { openInSystem } from './commands/opener';
import { holdDataDirectory, notedStation, onceStarted, StationRuns, usualDataDirectory } from './data-directory';
import { TYPED } from './installation';

const ANSWERS_WITHIN_MS = 10_000;
/** A station that takes longer to close is cut off. */
export const CLOSES_WITHIN_MS = 20_000;

/** Shows the page of a station that runs already, perhaps since its owner signed in. Answers the exit code. */
export async function showRunningStation(station: StationRuns, open: boolean): Promise<number> {
  console.log(`The station is already running. Its page: ${station.address}`);
  // Whatever changes in the folder has the host built anew, this file with it. One that was unpacked has its "mtime" from
  // where it was packed.
  const isOld = station.startedAt < statSync(fileURLToPath(import.meta.url)).ctimeMs;
  console.log(
    isOld
      ? `It was started before this folder changed. "${TYPED.stop}" and then "${TYPED.start}" bring the newer version.`
      : `"${TYPED.stop}" stops it.`,
  );
  if (!open) return 0;
  const invitation = await ask(station, 'POST');
  if (invitation === null) return 1;
  await openInSystem(invitation).catch((error: Error) => sayUnopened(error, invitation));
  return 0;
}

export async function sayUnopened({ message }: Error, address: string): Promise<void> {
  console.log(`Your browser did not open it: ${message}.`);
  // The station still lets in the next who comes by this account. That may be a stranger, by a proxy that runs here.
  await fetch(new URL('/', address)).catch(() => {});
  // Whoever came by SSH sits at another computer, where this address leads nowhere.
  if (!process.env.SSH_CONNECTION) return;
  const { port } = new URL(address);
  console.log(`To open it at your own computer, connect with "ssh -L ${port}:127.0.0.1:${port} …".`);
}

/**
 * Stops the station of a data directory, wherever it was started. Answers the exit code. Without a look at the lock, for
 * which SQLite's binding has to fit this version of Node.js, all that it misses is a station that is still starting.
 */
export async function stopStation({ data }: { readonly data: string | null }, seesLock = true): Promise<number> {
  const directory = data ?? usualDataDirectory();
  const expectNone = async (waitMs = 0) =>
    seesLock ? holdDataDirectory(directory, waitMs).release() : expectNoneNoted(directory, waitMs);
  try {
    await onceStarted(expectNone);
    console.log('No station is running.');
    return 0;
  } catch (error) {
    if (!(error instanceof CannotStart)) throw error;
    if (!(error instanceof StationRuns) || error.address === null) {
      console.error(`${error.message}.`);
      return 1;
    }
    if ((await ask(error, 'DELETE')) === null) return 1;
    await expectNone(CLOSES_WITHIN_MS + 5000);
    console.log('The station has stopped.');
    return 0;
  }
}

async function expectNoneNoted(directory: string, waitMs: number): Promise<void> {
  const deadline = uptime() + waitMs;
  for (;;) {
    const station = notedStation(directory);
    if (!(await isThere(station))) return;
    if (uptime() > deadline) throw station;
    await sleep(200);
  }
}

/** After a power cut nobody is at the address that was noted, or a station that doesn't know it. One that hangs is there. */
async function isThere({ address }: StationRuns): Promise<boolean> {
  if (address === null) return false;
  const answer = fetch(address, { method: 'HEAD', signal: AbortSignal.timeout(ANSWERS_WITHIN_MS) });
  return answer.then(
    ({ ok }) => ok,
    ({ name }) => name === 'TimeoutError',
  );
}

/** Null when the station hangs, which the terminal then says. */
async function ask({ address, process }: StationRuns, method: 'POST' | 'DELETE'): Promise<string | null> {
  try {
    const answer = await fetch(address ?? '', { method, signal: AbortSignal.timeout(ANSWERS_WITHIN_MS) });
    return await answer.text();
  } catch {
    console.error(`The station does not answer. Ending its process${process ? `, number ${process},` : ''} stops it.`);
    return null;
  }
}
