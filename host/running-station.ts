import { statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { CannotStart } from './cannot-start';
import { openInSystem } from './commands/opener';
import { holdDataDirectory, StationRuns, usualDataDirectory } from './data-directory';

const STOPS_WITHIN_MS = 15_000;

/** Shows the page of a station that runs already, perhaps since its owner signed in. */
export async function showRunningStation(address: string, startedAt: number, open: boolean): Promise<void> {
  console.log(`The station is already running. Its page: ${address}`);
  // Whatever changes in the folder has the host built anew, this file with it.
  const isOld = startedAt < statSync(fileURLToPath(import.meta.url)).mtimeMs;
  console.log(
    isOld
      ? 'It was started before this folder changed. "npm stop" and then "npm start" bring the newer version.'
      : '"npm stop" stops it.',
  );
  if (!open) return;
  const invitation = await fetch(address, { method: 'POST' });
  await openInSystem(await invitation.text()).catch((error: Error) => console.log(`${error.message}.`));
}

/** Stops the station of a data directory, wherever it was started. Answers the exit code. */
export async function stopStation({ data }: { readonly data: string | null }): Promise<number> {
  const directory = data ?? usualDataDirectory();
  try {
    holdDataDirectory(directory).release();
    console.log('No station is running.');
    return 0;
  } catch (error) {
    if (!(error instanceof CannotStart)) throw error;
    if (!(error instanceof StationRuns) || error.address === null) {
      console.error(`${error.message}.`);
      return 1;
    }
    await fetch(error.address, { method: 'DELETE' });
    holdDataDirectory(directory, STOPS_WITHIN_MS).release();
    console.log('The station has stopped.');
    return 0;
  }
}
