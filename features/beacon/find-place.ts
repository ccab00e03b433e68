import type { LatLon } from '../../foundation/great-circle';
import type { LocationService } from '../location/location-service';

const LOCATE_MS = 15_000;

/** Where the station is now: the newest measured point, or a fresh one. Null when none comes. */
export async function findPlace(
  location: Pick<LocationService, 'place' | 'askForPermission' | 'locate'>,
): Promise<LatLon | null> {
  const { measured } = location.place.get();
  if (measured) return measured;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<null>((resolve) => {
    timer = setTimeout(() => resolve(null), LOCATE_MS);
  });
  try {
    const { granted } = await location.askForPermission();
    return granted ? await Promise.race([location.locate().then(({ coords }) => coords), tooLate]) : null;
  } catch {
    // Whatever the reason, the operator is told to type the coordinates.
    return null;
  } finally {
    clearTimeout(timer);
  }
}
