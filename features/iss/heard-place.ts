import type { GeoPoint } from '../../engine/features/location';
import type { Station } from '../../storage';

/** The place of any of the operator's own stations. */
export function heardPlace(stations: readonly Station[], call: string): GeoPoint | null {
  for (const { callsign, latitude, longitude } of stations) {
    if (latitude !== null && longitude !== null && callsign.split('-')[0] === call) return { latitude, longitude };
  }
  return null;
}
