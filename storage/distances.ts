/** A beacon that would need a faster vehicle than this comes from a wrong position. */
export const MAX_BEACON_SPEED_KMH = 500;

const EARTH_DIAMETER_M = 12_742_000;
const MS_PER_HOUR = 3_600_000;

/** In degrees. */
export interface Place {
  readonly latitude: number;
  readonly longitude: number;
}

/** Where a beacon was sent from. */
export interface BeaconFix extends Place {
  readonly atMs: number;
}

/** The way along the earth's surface, in metres. */
export function haversineMeters(a: Place, b: Place): number {
  const halfLatitude = Math.sin(radians(b.latitude - a.latitude) / 2);
  const halfLongitude = Math.sin(radians(b.longitude - a.longitude) / 2);
  const chord = halfLatitude ** 2 + Math.cos(radians(a.latitude)) * Math.cos(radians(b.latitude)) * halfLongitude ** 2;
  return EARTH_DIAMETER_M * Math.asin(Math.min(1, Math.sqrt(chord)));
}

/** How far a station moved between two beacons; 0 when the positions can't both be right. */
export function beaconLegMeters(earlier: BeaconFix, later: BeaconFix): number {
  const hours = (later.atMs - earlier.atMs) / MS_PER_HOUR;
  if (hours <= 0) return 0;
  const meters = haversineMeters(earlier, later);
  return meters / 1000 / hours > MAX_BEACON_SPEED_KMH ? 0 : meters;
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
