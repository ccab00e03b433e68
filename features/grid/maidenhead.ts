import type { LatLon } from '../../foundation/great-circle';
import type { UnitSystem } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';

// The Maidenhead locator, by which radio amateurs say roughly where they are. Each pair of characters names a cell
// within the one before: its first character counts eastward from 180° W, its second northward from the south pole.

interface Pair {
  /** The character of the first cell, as it is written. */
  readonly first: string;
  readonly cells: number;
  /** The size of a cell in degrees. */
  readonly width: number;
  readonly height: number;
}

const PAIRS: readonly Pair[] = [
  { first: 'A', cells: 18, width: 20, height: 10 },
  { first: '0', cells: 10, width: 2, height: 1 },
  { first: 'a', cells: 24, width: 1 / 12, height: 1 / 24 },
  { first: '0', cells: 10, width: 1 / 120, height: 1 / 240 },
];

/** The middle of the cell that a locator names. */
export interface GridPoint extends LatLon {
  /** Half the diagonal of the cell. */
  readonly uncertaintyKm: number;
  /** How many characters the locator has: 2, 4, 6 or 8. */
  readonly precision: number;
}

/** In degrees. East is smaller than west, or over 180, where the date line lies between them. */
export interface GeoBounds {
  readonly west: number;
  readonly east: number;
  readonly south: number;
  readonly north: number;
}

const KM_PER_DEGREE = 111.32;

export function isGridSquare(text: string): boolean {
  return parseGrid(text) !== null;
}

/** Reads a locator in any letter case, or gives null. */
export function parseGrid(text: string): GridPoint | null {
  const locator = text.trim().toUpperCase();
  const pairs = PAIRS.slice(0, locator.length / 2);
  const smallest = pairs.at(-1);
  if (!smallest || locator.length !== pairs.length * 2) return null;

  let longitude = smallest.width / 2 - 180;
  let latitude = smallest.height / 2 - 90;
  for (const [index, { first, cells, width, height }] of pairs.entries()) {
    const cellAt = (place: number) => locator.charCodeAt(place) - first.toUpperCase().charCodeAt(0);
    const [east, north] = [cellAt(index * 2), cellAt(index * 2 + 1)];
    if (Math.min(east, north) < 0 || Math.max(east, north) >= cells) return null;
    longitude += east * width;
    latitude += north * height;
  }
  // Cells get narrower towards the poles.
  const widthKm = smallest.width * KM_PER_DEGREE * Math.cos((latitude * Math.PI) / 180);
  const uncertaintyKm = Math.hypot(smallest.height * KM_PER_DEGREE, widthKm) / 2;
  return { latitude, longitude, uncertaintyKm, precision: locator.length };
}

/** The edges of the cell that a locator names. */
export function cellOf(text: string): GeoBounds | null {
  const point = parseGrid(text);
  const size = point && PAIRS[point.precision / 2 - 1];
  if (!point || !size) return null;
  const { latitude, longitude } = point;
  const [across, along] = [size.width / 2, size.height / 2];
  return { west: longitude - across, east: longitude + across, south: latitude - along, north: latitude + along };
}

/** The locator of a position with 4, 6 or 8 characters, or null where there is no position. */
export function toGrid(latitude: number, longitude: number, length = 6): string | null {
  if (!Number.isFinite(latitude) || !Number.isFinite(longitude)) return null;
  let east = (((longitude + 180) % 360) + 360) % 360;
  let north = Math.min(180, Math.max(0, latitude + 90));
  let locator = '';
  for (const { first, cells, width, height } of PAIRS.slice(0, length === 4 || length === 6 ? length / 2 : 4)) {
    // The north pole belongs to the last row; there is none beyond.
    const column = Math.min(cells - 1, Math.floor(east / width));
    const row = Math.min(cells - 1, Math.floor(north / height));
    locator += String.fromCharCode(first.charCodeAt(0) + column, first.charCodeAt(0) + row);
    east -= column * width;
    north -= row * height;
  }
  return locator;
}

/** How closely a locator places somebody, in words: "to within a few km". */
export function describeGridPrecision({ uncertaintyKm }: GridPoint, units: UnitSystem): string {
  const closeness = uncertaintyKm >= 100 ? 'coarse' : uncertaintyKm >= 10 ? 'medium' : 'fine';
  return t(`grid.precision.${units}.${closeness}`);
}
