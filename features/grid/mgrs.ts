import { halfTurn, radians } from '../../foundation/great-circle';

/** A position in metres on the strip of the earth that it lies in. */
export interface UtmPosition {
  readonly zone: number;
  readonly band: string;
  readonly easting: number;
  readonly northing: number;
}

const BANDS = 'CDEFGHJKLMNPQRSTUVWX';
const SOUTH = -80;
const NORTH = 84;

// The WGS-84 ellipsoid, and the series that lays its strips flat (J. P. Snyder, "Map Projections", USGS 1987).
const RADIUS = 6_378_137;
const E2 = 0.0066943799901413165;
const E2_SECOND = E2 / (1 - E2);
const SCALE = 0.9996;
const ARC = [0.9983242984527954, 0.002514607060518705, 0.0000026390465943376213, 3.4180460865957874e-9] as const;
const FALSE_EASTING = 500_000;
const FALSE_NORTHING = 10_000_000;

/** Null near the poles, which the strips leave out. */
export function toUtm(latitude: number, longitude: number): UtmPosition | null {
  if (!Number.isFinite(longitude) || !(latitude >= SOUTH && latitude <= NORTH)) return null;
  const east = halfTurn(longitude);
  const zone = zoneOf(latitude, east);
  const phi = radians(latitude);
  const sin2 = Math.sin(phi) ** 2;
  const curve = RADIUS / Math.sqrt(1 - E2 * sin2);
  const T = Math.tan(phi) ** 2;
  const C = E2_SECOND * Math.cos(phi) ** 2;
  const A = radians(halfTurn(east - (6 * zone - 183))) * Math.cos(phi);
  const arc =
    RADIUS * (ARC[0] * phi - ARC[1] * Math.sin(2 * phi) + ARC[2] * Math.sin(4 * phi) - ARC[3] * Math.sin(6 * phi));

  const easting = A + ((1 - T + C) * A ** 3) / 6 + ((5 - 18 * T + T ** 2 + 72 * C - 58 * E2_SECOND) * A ** 5) / 120;
  const northing =
    A ** 2 / 2 +
    ((5 - T + 9 * C + 4 * C ** 2) * A ** 4) / 24 +
    ((61 - 58 * T + T ** 2 + 600 * C - 330 * E2_SECOND) * A ** 6) / 720;
  return {
    zone,
    band: BANDS.charAt(Math.min(BANDS.length - 1, Math.floor((latitude - SOUTH) / 8))),
    easting: SCALE * curve * easting + FALSE_EASTING,
    northing: SCALE * (arc + curve * Math.tan(phi) * northing) + (latitude < 0 ? FALSE_NORTHING : 0),
  };
}

const SQUARE = 100_000;
const COLUMNS = ['ABCDEFGH', 'JKLMNPQR', 'STUVWXYZ'] as const;
const ROWS = 'ABCDEFGHJKLMNPQRSTUV';

/** The reference that rescuers and the military use, such as "32U PU 91234 35678"; null where there is none. */
export function toMgrs(latitude: number, longitude: number, digits = 5): string | null {
  const utm = toUtm(latitude, longitude);
  if (!utm) return null;
  const { zone, band, easting, northing } = utm;
  const column = COLUMNS[(zone - 1) % 3]?.[Math.floor(easting / SQUARE) - 1];
  if (!column) return null;
  const row = ROWS.charAt((Math.floor(northing / SQUARE) + (zone % 2 === 1 ? 0 : 5)) % ROWS.length);
  // A reference names the corner of its square, so digits are cut off and never rounded.
  const within = (metres: number) =>
    String(Math.floor(metres % SQUARE))
      .padStart(5, '0')
      .slice(0, digits);
  const square = `${zone}${band} ${column}${row}`;
  return digits > 0 ? `${square} ${within(easting)} ${within(northing)}` : square;
}

/** No closer than a station has said where it is. */
export function mgrsDigitsForAmbiguity(ambiguity: number | null | undefined): number {
  if (!ambiguity || ambiguity < 0) return 5;
  return [3, 2, 1][ambiguity - 1] ?? 0;
}

export function mgrsOf(
  latitude: number | null | undefined,
  longitude: number | null | undefined,
  ambiguity: number | null | undefined,
): string | null {
  if (latitude == null || longitude == null) return null;
  return toMgrs(latitude, longitude, mgrsDigitsForAmbiguity(ambiguity));
}

/** Strips are 6° wide, but for Norway's south-west coast and Spitsbergen, which aren't divided. */
function zoneOf(latitude: number, longitude: number): number {
  if (latitude >= 56 && latitude < 64 && longitude >= 3 && longitude < 12) return 32;
  if (latitude >= 72 && latitude < 84 && longitude >= 0 && longitude < 42) {
    return [9, 21, 33, 42].findIndex((end) => longitude < end) * 2 + 31;
  }
  return Math.min(60, Math.floor((longitude + 180) / 6) + 1);
}
