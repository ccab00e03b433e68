import type { LatLon } from '../../foundation/great-circle';
import type { MapCamera } from '../../native/map-view/api';

export type MapFitView = Pick<MapCamera, 'center' | 'zoom'>;

interface FitOptions {
  readonly width: number;
  readonly height: number;
  /** Points of the screen that stay free on each side. */
  readonly margin?: number;
  readonly maxZoom?: number;
}

/** The whole world is that many points wide at zoom 0, and twice as wide with each step. */
export const TILE_SIZE = 512;
/** Beyond it the map's projection runs off towards the pole. */
export const MAX_LATITUDE = 85.0511;

/** The view that shows all the places at once; null without any. */
export function viewForPoints(
  points: readonly LatLon[],
  { width, height, margin = 32, maxZoom = 9 }: FitOptions,
): MapFitView | null {
  if (points.length === 0) return null;
  const { west, east } = shortestArc(points.map(({ longitude }) => longitude));
  let [top, bottom] = [1, 0];
  for (const { latitude } of points) {
    const y = mercatorY(latitude);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  const middle = (west + east) / 2;
  const zoomFor = (size: number, span: number) =>
    span === 0 ? maxZoom : Math.log2(Math.max(1, size - 2 * margin) / (span * TILE_SIZE));
  const zoom = Math.max(0, Math.min(maxZoom, zoomFor(width, (east - west) / 360), zoomFor(height, bottom - top)));
  return {
    center: [middle > 180 ? middle - 360 : middle, latitudeAt((top + bottom) / 2)],
    zoom: Math.round(zoom * 100) / 100,
  };
}

/** All longitudes lie between the two. The eastern one is over 180 when the way leads across the date line. */
function shortestArc(longitudes: readonly number[]): { readonly west: number; readonly east: number } {
  const sorted = [...new Set(longitudes)].sort((a, b) => a - b);
  let [west, east] = [sorted[0]!, sorted.at(-1)!];
  let widestGap = west + 360 - east;
  for (let index = 1; index < sorted.length; index++) {
    const gap = sorted[index]! - sorted[index - 1]!;
    if (gap <= widestGap) continue;
    widestGap = gap;
    west = sorted[index]!;
    east = sorted[index - 1]! + 360;
  }
  return { west, east };
}

/** From 0 in the north to 1 in the south. */
export function mercatorY(latitude: number): number {
  const angle = (Math.min(Math.max(latitude, -MAX_LATITUDE), MAX_LATITUDE) * Math.PI) / 180;
  return 0.5 - Math.log(Math.tan(Math.PI / 4 + angle / 2)) / (2 * Math.PI);
}

export function latitudeAt(y: number): number {
  return (Math.atan(Math.sinh(Math.PI - 2 * Math.PI * y)) * 180) / Math.PI;
}
