import type { LatLon } from '../../foundation/great-circle';
import { soon } from '../../foundation/time/soon';
import { isYoungerThan } from '../../foundation/time/stored-time';
import { timeOfDay } from '../../foundation/time/timing';
import { isGuess } from './guessed-fix';
import type { LocationService } from './location-service';

const FRESH_MS = 60_000;
const LOCATE_MS = 15_000;

export interface FoundPlace extends LatLon {
  /** Metres, where known. */
  readonly accuracy?: number | null;
}

/** Where the station is now: a point of just now, or else the newest that was measured. Null without either. */
export async function findPlace(
  location: Pick<LocationService, 'place' | 'askForPermission' | 'locate'>,
): Promise<FoundPlace | null> {
  const { measured } = location.place.get();
  const known = measured && !isGuess(measured.accuracy) ? measured : null;
  // Whoever has travelled since then wants the place where they are now.
  if (known && isYoungerThan(FRESH_MS, known.timestamp, timeOfDay())) return known;
  try {
    // The user may take their time over the system's question.
    const { granted } = await location.askForPermission();
    const fix = granted ? await soon(location.locate(), LOCATE_MS) : null;
    const found = fix?.coords;
    return known && isGuess(found?.accuracy) ? known : (found ?? known);
  } catch {
    // Whatever the reason, without a place the operator is told to type the coordinates.
    return known;
  }
}
