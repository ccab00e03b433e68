import { isOfCall } from '../../core';
import type { LatLon } from '../../foundation/great-circle';
import type { Station } from '../../storage';

/** By list and call. Every card of a screen asks, and there are thousands of stations to look through. */
const found = new WeakMap<readonly Station[], Map<string, LatLon | null>>();

/** The place of any of the operator's own stations. */
export function heardPlace(stations: readonly Station[], call: string): LatLon | null {
  const places = found.get(stations) ?? new Map<string, LatLon | null>();
  found.set(stations, places);
  const known = places.get(call);
  if (known !== undefined) return known;
  const place = findPlace(stations, call);
  places.set(call, place);
  return place;
}

function findPlace(stations: readonly Station[], call: string): LatLon | null {
  for (const { callsign, latitude, longitude } of stations) {
    if (latitude !== null && longitude !== null && isOfCall(callsign, call)) return { latitude, longitude };
  }
  return null;
}
