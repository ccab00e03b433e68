import { distanceKm, type LatLon } from '../../foundation/great-circle';
import { HOUR_MS } from '../../foundation/time/durations';

/** A beacon that would need a faster vehicle than this comes from a wrong position. */
export const MAX_BEACON_SPEED_KMH = 500;

/** Where a beacon was sent from. */
export interface BeaconFix extends LatLon {
  readonly atMs: number;
}

/** The way along the earth's surface, in metres. */
export function haversineMeters(a: LatLon, b: LatLon): number {
  return distanceKm(a, b) * 1000;
}

/** How far a station moved between two beacons; 0 when the positions can't both be right. */
export function beaconLegMeters(earlier: BeaconFix, later: BeaconFix): number {
  const hours = (later.atMs - earlier.atMs) / HOUR_MS;
  if (hours <= 0) return 0;
  const meters = haversineMeters(earlier, later);
  return meters / 1000 / hours > MAX_BEACON_SPEED_KMH ? 0 : meters;
}
