/*
 * Works out two lines for the map: the path below the space station and the edge of the area that
 * can see it. Both are unwrapped in longitude, so that they don't jump at the 180th meridian.
 */
import { degrees, type LatLon, radians } from '../../foundation/great-circle';
import { type LngLat, unwrapLongitudes } from '../map-drawing/map-geometry';
import { type IssTle, issPosition } from './orbit';

const ISS_ORBIT_MINUTES = 93;
const EARTH_RADIUS_KM = 6371;

/** The line on the ground below the station, one orbit of it unless told otherwise. */
export function issGroundTrack(
  tle: IssTle,
  start: number,
  minutes = ISS_ORBIT_MINUTES,
  stepSeconds = 60,
): readonly LngLat[] {
  // 93 minutes in steps of 60 seconds make 93 steps and 94 points. At least one step remains,
  // however short the time.
  const steps = Math.max(1, Math.round((minutes * 60) / stepSeconds));
  const points = Array.from({ length: steps + 1 }, (_, i) => issPosition(tle, start + i * stepSeconds * 1000));
  return unwrapLongitudes(points.filter((point) => point !== null).map(mapPoint));
}

/** The circle on the ground within which the station stands above the horizon, as a closed ring. */
export function issFootprintRing(
  latitude: number,
  longitude: number,
  altitudeKm: number,
  points = 72,
): readonly LngLat[] {
  // The angle at the earth's centre: about 20.3 degrees for a height of 420 km. A negative height
  // would make acos answer NaN.
  const reach = Math.acos(EARTH_RADIUS_KM / (EARTH_RADIUS_KM + Math.max(altitudeKm, 0)));
  const [lat, lon] = [radians(latitude), radians(longitude)];
  const ring = unwrapLongitudes(
    Array.from({ length: points }, (_, i): LngLat => {
      const bearing = (2 * Math.PI * i) / points;
      const edgeLat = Math.asin(Math.sin(lat) * Math.cos(reach) + Math.cos(lat) * Math.sin(reach) * Math.cos(bearing));
      const eastward = Math.atan2(
        Math.sin(bearing) * Math.sin(reach) * Math.cos(lat),
        Math.cos(reach) - Math.sin(lat) * Math.sin(edgeLat),
      );
      return [degrees(lon + eastward), degrees(edgeLat)];
    }),
  );
  // Closed after unwrapping, so the last point equals the first exactly.
  return [...ring, ...ring.slice(0, 1)];
}

function mapPoint({ longitude, latitude }: LatLon): LngLat {
  return [longitude, latitude];
}
