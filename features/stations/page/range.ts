import { distanceKm } from '../../../foundation/great-circle';
import { bearingLabel, rangeLabel } from '../../../foundation/locale/format-measure';
import type { Station } from '../../../storage';
import { useUnits } from '../../../ui';
import { useOwnStation } from '../../packets/use-packet-facts';

/** A station or an object. */
type Heard = Pick<Station, 'latitude' | 'longitude'> & { readonly callsign?: string };

/** How far something is from where the station itself was last heard, and in which direction. */
export function useRange(there: Heard | null): string | null {
  const own = useOwnStation();
  const { distance } = useUnits();
  if (!own || !there || there.latitude === null || there.longitude === null) return null;
  if (there.callsign === own.callsign) return null;
  const place = { latitude: there.latitude, longitude: there.longitude };
  return rangeLabel(distance(distanceKm(own, place)), bearingLabel(own, place));
}
