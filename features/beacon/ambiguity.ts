import type { UnitSystem } from '../../foundation/locale/format-measure';

/**
 * A station may blank the last digits of its position. What it then names is the corner, nearest to zero, of the square
 * that it is in: the wider the square, the less it tells.
 */
interface AmbiguousPoint {
  readonly latitude: number | null;
  readonly longitude: number | null;
  /** How many digits are blank, 0 to 4. */
  readonly ambiguity: number | null;
}

/** The side of the square in minutes of arc, by the number of blank digits. */
const AMBIGUITY_MINUTES: readonly number[] = [0, 0.1, 1, 10, 60];

export const AMBIGUITY_WIDTHS: readonly (Readonly<Record<UnitSystem, string>> | null)[] = [
  null,
  { imperial: '600 ft', metric: '200 m' },
  { imperial: '1 mi', metric: '2 km' },
  { imperial: '12 mi', metric: '19 km' },
  { imperial: '70 mi', metric: '120 km' },
];

const METRES_PER_MINUTE = 1852;

/** The fewest blank digits whose square reaches from corner to corner as far as the point may be off. */
export function ambiguityOf(withinMetres = 0): number {
  const level = AMBIGUITY_MINUTES.findIndex((_, blank) => reachOf(blank) >= withinMetres);
  return level < 0 ? AMBIGUITY_MINUTES.length - 1 : level;
}

/** How far off a point may be that is given with so many blank digits, in metres. */
export function reachOf(ambiguity: number | null): number {
  return (AMBIGUITY_MINUTES[ambiguityLevel(ambiguity)] ?? 0) * METRES_PER_MINUTE * Math.SQRT2;
}

type Place = readonly [longitude: number, latitude: number];

/** The square around a point that stands in its middle already, as a closed ring. */
export function ambiguityBox(point: AmbiguousPoint): readonly Place[] | null {
  const half = halfSide(point);
  if (half === null) return null;
  const { latitude, longitude } = half.at;
  const corner: Place = [longitude - half.degrees, latitude - half.degrees];
  return [
    corner,
    [longitude + half.degrees, latitude - half.degrees],
    [longitude + half.degrees, latitude + half.degrees],
    [longitude - half.degrees, latitude + half.degrees],
    corner,
  ];
}

/** The point moved to the middle of its square; the very same record where there is nothing to move. */
export function ambiguityCentre<Point extends AmbiguousPoint>(point: Point): Point {
  const half = halfSide(point);
  if (half === null) return point;
  const outwards = (degrees: number) => degrees + (degrees >= 0 ? half.degrees : -half.degrees);
  return { ...point, latitude: outwards(half.at.latitude), longitude: outwards(half.at.longitude) };
}

export function ambiguityWidthLabel(ambiguity: number | null, units: UnitSystem): string | null {
  return AMBIGUITY_WIDTHS[ambiguityLevel(ambiguity)]?.[units] ?? null;
}

/** A whole number from 0 to 4, whatever was stored or heard. */
export function ambiguityLevel(ambiguity: unknown): number {
  if (typeof ambiguity !== 'number' || !Number.isFinite(ambiguity)) return 0;
  return Math.min(AMBIGUITY_MINUTES.length - 1, Math.max(0, Math.trunc(ambiguity)));
}

function halfSide({ latitude, longitude, ambiguity }: AmbiguousPoint) {
  const minutes = AMBIGUITY_MINUTES[ambiguityLevel(ambiguity)] ?? 0;
  if (minutes === 0 || latitude === null || longitude === null) return null;
  if (!Number.isFinite(latitude) || !Number.isFinite(longitude)) return null;
  return { degrees: minutes / 60 / 2, at: { latitude, longitude } };
}
