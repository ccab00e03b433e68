import { halfTurn } from '../../foundation/great-circle';
import type { LngLat } from '../../native/map-view/api';

/**
 * Distances on the map, as on a flat sheet around the place that they are for: quick enough for every station on each tap.
 * Places are latitude and longitude; in lines and rings they are pairs with the longitude first.
 */

export type { LngLat };

/** One point of the screen on the equator when the whole world is 512 points wide. */
const METRES_PER_POINT_AT_ZOOM_0 = 78271.51696;
export const METRES_PER_DEGREE_EAST = 111_320;
export const METRES_PER_DEGREE_NORTH = 110_540;
const SMALLEST_COSINE = 0.000001;

export function cosOfDegrees(degrees: number): number {
  return Math.cos((degrees * Math.PI) / 180);
}

export function metresPerPoint(zoom: number, latitude: number): number {
  return (METRES_PER_POINT_AT_ZOOM_0 * cosOfDegrees(latitude)) / 2 ** zoom;
}

/** The zoom at which a point of the screen covers that many metres. */
export function zoomForResolution(metres: number, latitude: number): number {
  return Math.log2((METRES_PER_POINT_AT_ZOOM_0 * cosOfDegrees(latitude)) / metres);
}

/** A closed ring that begins in the east and runs counter-clockwise. */
export function circleRing(latitude: number, longitude: number, radius: number, steps = 48): readonly LngLat[] {
  const high = radius / METRES_PER_DEGREE_EAST;
  const wide = high / Math.max(cosOfDegrees(latitude), SMALLEST_COSINE);
  return Array.from({ length: steps + 1 }, (_, step) => {
    // The last point has to be the first one to the last digit.
    const angle = ((step % steps) / steps) * 2 * Math.PI;
    return [longitude + wide * Math.cos(angle), latitude + high * Math.sin(angle)];
  });
}

/** Lets a line go on past the 180th meridian, where maps would else draw it back around the world. */
export function unwrapLongitudes(points: readonly LngLat[]): readonly LngLat[] {
  let previous = points[0]?.[0] ?? 0;
  return points.map(([longitude, latitude]) => {
    previous = longitude - 360 * Math.round((longitude - previous) / 360);
    return [previous, latitude];
  });
}

export function quickDistanceMetres(
  fromLatitude: number,
  fromLongitude: number,
  toLatitude: number,
  toLongitude: number,
): number {
  const perDegreeEast = METRES_PER_DEGREE_EAST * cosOfDegrees((fromLatitude + toLatitude) / 2);
  const north = (toLatitude - fromLatitude) * METRES_PER_DEGREE_NORTH;
  return Math.hypot(halfTurn(toLongitude - fromLongitude) * perDegreeEast, north);
}

interface LineHit {
  readonly metres: number;
  readonly at: LngLat;
}

/** The place on the line from A to B that is nearest. */
export function segmentHit(
  latitude: number,
  longitude: number,
  latitudeA: number,
  longitudeA: number,
  latitudeB: number,
  longitudeB: number,
): LineHit {
  const perDegreeEast = METRES_PER_DEGREE_EAST * cosOfDegrees(latitude);
  const eastward = halfTurn(longitudeB - longitudeA);
  const eastA = halfTurn(longitudeA - longitude) * perDegreeEast;
  const northA = (latitudeA - latitude) * METRES_PER_DEGREE_NORTH;
  const east = eastward * perDegreeEast;
  const north = (latitudeB - latitude) * METRES_PER_DEGREE_NORTH - northA;
  const squared = east ** 2 + north ** 2;
  const share = squared === 0 ? 0 : Math.min(Math.max(-(eastA * east + northA * north) / squared, 0), 1);
  return {
    metres: Math.hypot(eastA + share * east, northA + share * north),
    at: [longitudeA + eastward * share, latitudeA + (latitudeB - latitudeA) * share],
  };
}

export function nearestOnPath(
  latitude: number,
  longitude: number,
  lines: readonly (readonly LngLat[])[],
): LineHit | null {
  let nearest: LineHit | null = null;
  for (const line of lines) {
    for (let index = 1; index < line.length; index++) {
      const [longitudeA, latitudeA] = line[index - 1]!;
      const [longitudeB, latitudeB] = line[index]!;
      const hit = segmentHit(latitude, longitude, latitudeA, longitudeA, latitudeB, longitudeB);
      if (!nearest || hit.metres < nearest.metres) nearest = hit;
    }
  }
  return nearest;
}
