import { bearingDegrees, distanceKm, type LatLon } from '../../../foundation/great-circle';
import { HOUR_MS } from '../../../foundation/time/durations';
import { parseGrid } from '../../grid/maidenhead';

export { bearingDegrees as bearingBetween, distanceKm as kmBetween } from '../../../foundation/great-circle';

export interface OtaPlace {
  readonly point: LatLon;
  /** False for the middle of a grid square. */
  readonly exact: boolean;
}

/** How far and in which direction one place lies from another. */
export interface OtaReach {
  readonly km: number;
  readonly bearing: number;
  readonly exact: boolean;
}

/** What is known of where a station is. */
interface Whereabouts {
  readonly station?: { readonly latitude: number | null; readonly longitude: number | null } | null;
  readonly grid?: string | null;
}

const SHORTEST_GRID = 4;

/** Where a station was heard, or else its grid square. A field of two characters is too wide to be a place. */
export function placeOf(station: Whereabouts['station'], grid: Whereabouts['grid']): OtaPlace | null {
  if (station && station.latitude !== null && station.longitude !== null) {
    return { point: { latitude: station.latitude, longitude: station.longitude }, exact: true };
  }
  const square = parseGrid(grid ?? '');
  if (!square || square.precision < SHORTEST_GRID) return null;
  return { point: { latitude: square.latitude, longitude: square.longitude }, exact: false };
}

export function reachBetween(a: OtaPlace | null, b: OtaPlace | null): OtaReach | null {
  if (!a || !b) return null;
  return { km: distanceKm(a.point, b.point), bearing: bearingDegrees(a.point, b.point), exact: a.exact && b.exact };
}

// The time of day at a place goes by the sun: its clock isn't known.

export type DayPart = 'morning' | 'afternoon' | 'evening' | 'night';

/** The hour of the sun, 0 up to 24. */
export function solarHour(longitude: number, time: number): number {
  const hour = ((time / HOUR_MS) % 24) + longitude / 15;
  return ((hour % 24) + 24) % 24;
}

export function dayPart(longitude: number, time: number): DayPart {
  const hour = solarHour(longitude, time);
  if (hour < 5 || hour >= 22) return 'night';
  if (hour < 12) return 'morning';
  return hour < 17 ? 'afternoon' : 'evening';
}

/** Nobody is greeted with a good night. */
export function greetingPart(longitude: number, time: number): Exclude<DayPart, 'night'> {
  const part = dayPart(longitude, time);
  return part === 'night' ? 'evening' : part;
}

export function dayPartFor({ station, grid }: Whereabouts, now: number): DayPart | null {
  const place = placeOf(station, grid);
  return place && dayPart(place.point.longitude, now);
}
