/** In degrees, north and east positive. */
export interface LatLon {
  readonly latitude: number;
  readonly longitude: number;
}

const EARTH_DIAMETER_KM = 12742;

/** The way along the earth's surface. */
export function distanceKm(a: LatLon, b: LatLon): number {
  const halfChord =
    Math.sin(radians(b.latitude - a.latitude) / 2) ** 2 +
    Math.cos(radians(a.latitude)) *
      Math.cos(radians(b.latitude)) *
      Math.sin(radians(b.longitude - a.longitude) / 2) ** 2;
  // Rounding may carry it past 1 at the far side of the earth.
  return EARTH_DIAMETER_KM * Math.asin(Math.sqrt(Math.min(1, halfChord)));
}

/** The direction in which b lies from a, from 0 up to but not including 360. */
export function bearingDegrees(a: LatLon, b: LatLon): number {
  const [from, to] = [radians(a.latitude), radians(b.latitude)];
  const eastward = radians(b.longitude - a.longitude);
  const bearing = Math.atan2(
    Math.sin(eastward) * Math.cos(to),
    Math.cos(from) * Math.sin(to) - Math.sin(from) * Math.cos(to) * Math.cos(eastward),
  );
  return fullTurn(degrees(bearing));
}

/** Degrees brought into one turn, from 0 up to but not including 360. */
export function fullTurn(degrees: number): number {
  return ((degrees % 360) + 360) % 360;
}

/** A longitude brought into the range from -180 up to but not including 180. */
export function halfTurn(degrees: number): number {
  return fullTurn(degrees + 180) - 180;
}

export function radians(angle: number): number {
  return (angle * Math.PI) / 180;
}

export function degrees(angle: number): number {
  return (angle * 180) / Math.PI;
}
