import { CannotStart } from './cannot-start';
import { openInSystem } from './commands/opener';
import { holdDataDirectory, StationRuns, usualDataDirectory } from './data-directory';

const STOPS_WITHIN_MS = 15_000;

/** Shows the page of a station that runs already, perhaps since its owner signed in. */
export async function showRunningStation(address: string, open: boolean): Promise<void> {
  console.log(`The station is already running. Its page: ${address}`);
  console.log('"npm stop" stops it.');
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
