interface AmbiguousPoint {
  readonly latitude: number | null;
  readonly longitude: number | null;
  /** How many digits of the minutes the sender left out. */
  readonly ambiguity: number | null;
}

/** The width of the square that a position stands for, by its ambiguity. */
const SQUARE_MINUTES = [0, 0.1, 1, 10, 60] as const;

const moved = new WeakMap<AmbiguousPoint, AmbiguousPoint>();

/**
 * The same record at the centre of its square; an ambiguous position names the corner that is nearest to zero. The same
 * record gives the same answer, so that lists which are read again and again stay equal.
 */
export function ambiguityCentre<Point extends AmbiguousPoint>(point: Point): Point {
  const { latitude, longitude, ambiguity } = point;
  const level = Math.min(Math.max(Math.trunc(ambiguity || 0), 0), SQUARE_MINUTES.length - 1);
  if (level === 0 || !Number.isFinite(latitude) || !Number.isFinite(longitude)) return point;
  const known = moved.get(point);
  if (known) return known as Point;

  const half = SQUARE_MINUTES[level]! / 60 / 2;
  const outwards = (degrees: number) => degrees + (degrees < 0 ? -half : half);
  const centred = { ...point, latitude: outwards(latitude!), longitude: outwards(longitude!) };
  moved.set(point, centred);
  return centred;
}
