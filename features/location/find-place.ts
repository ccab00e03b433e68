import type { LatLon } from '../../foundation/great-circle';
import { isGuess } from './guessed-fix';
import type { LocationService } from './location-service';

const LOCATE_MS = 15_000;

export interface FoundPlace extends LatLon {
  /** Metres, where known. */
  readonly accuracy?: number | null;
}

/** Where the station is now: the newest measured point, or a fresh one. Null when none comes. */
export async function findPlace(
  location: Pick<LocationService, 'place' | 'askForPermission' | 'locate'>,
): Promise<FoundPlace | null> {
  const { measured } = location.place.get();
  if (measured && !isGuess(measured.accuracy)) return measured;
  try {
    // The user may take their time over the system's question.
    const { granted } = await location.askForPermission();
    return granted ? await soon(location.locate().then(({ coords }) => coords)) : null;
  } catch {
    // Whatever the reason, the operator is told to type the coordinates.
    return null;
  }
}

async function soon<Value>(answer: Promise<Value>): Promise<Value | null> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, LOCATE_MS, null);
  });
  return Promise.race([answer, tooLate]).finally(() => clearTimeout(timer));
}
