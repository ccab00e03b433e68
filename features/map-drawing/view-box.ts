/*
 * Works out which degrees a settled view covers, cut off at the date line, and tells whether a
 * point lies within.
 */
import { latitudeAt, mercatorY, TILE_SIZE } from './fit-view';
import type { SettledView } from './map-camera';

interface ViewBox {
  readonly west: number;
  readonly east: number;
  readonly north: number;
  readonly south: number;
}

/** What a view shows, as far as the date line. */
export function viewBox({ center: [longitude, latitude], zoom, width, height }: SettledView): ViewBox {
  const worldPt = TILE_SIZE * 2 ** zoom;
  const halfAcross = (width / 2 / worldPt) * 360;
  const halfDown = height / 2 / worldPt;
  // Runs from 0 in the north to 1 in the south, so north is the middle less half the height.
  const middle = mercatorY(latitude);
  return {
    west: Math.max(-180, longitude - halfAcross),
    east: Math.min(180, longitude + halfAcross),
    north: latitudeAt(Math.max(0, middle - halfDown)),
    south: latitudeAt(Math.min(1, middle + halfDown)),
  };
}

/**
 * Doesn't look across the date line: around longitude 170 with 20 degrees to each side, the box
 * runs from 150 to 180, and -175 is outside.
 */
export function inViewBox({ west, east, north, south }: ViewBox, latitude: number, longitude: number): boolean {
  return west <= longitude && longitude <= east && south <= latitude && latitude <= north;
}
