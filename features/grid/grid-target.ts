import { bearingDegrees, distanceKm, type LatLon } from '../../foundation/great-circle';
import { bearingLabel, rangeLabel, type UnitSet } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import type { Station } from '../../storage/heard/station-store';
import { parseGrid, toGrid } from './maidenhead';

/** The square that the station stands in. */
export interface GridHere extends LatLon {
  readonly grid: string;
  /** Whose last beacon told the place; null where this device knows it. */
  readonly callsign: string | null;
}

/** Something to measure to. */
export type GridTarget =
  | ({ readonly kind: 'grid'; readonly grid: string; readonly uncertaintyKm: number } & LatLon)
  | ({ readonly kind: 'station'; readonly grid: string; readonly callsign: string } & LatLon);

/** What a typed text turned out to be. */
export type GridLookup =
  | { readonly kind: 'empty' | 'tooCoarse' | 'unreadable' }
  | { readonly kind: 'notHeard'; readonly callsign: string }
  | { readonly kind: 'target'; readonly target: GridTarget };

type Placed = Pick<Station, 'callsign' | 'lastPositionAt'> & LatLon;
type Heard = Pick<Station, 'callsign' | 'latitude' | 'longitude' | 'lastPositionAt'>;

/** Finds the square or the station that a text names. What reads as a locator is one, also where a station is so called. */
export function resolveGridTarget(text: string, stations: readonly Heard[]): GridLookup {
  const typed = text.trim();
  if (typed === '') return { kind: 'empty' };
  const point = parseGrid(typed);
  if (point) {
    if (point.precision === 2) return { kind: 'tooCoarse' };
    const { latitude, longitude, uncertaintyKm } = point;
    return { kind: 'target', target: { kind: 'grid', grid: normaliseGrid(typed), latitude, longitude, uncertaintyKm } };
  }
  const callsign = typed.toUpperCase();
  if (!/^[A-Z0-9]{1,6}(?:-[A-Z0-9]{1,2})?$/.test(callsign)) return { kind: 'unreadable' };
  const station = findStation(callsign, stations);
  if (!station) return { kind: 'notHeard', callsign };
  const { latitude, longitude } = station;
  const grid = toGrid(latitude, longitude) ?? '';
  return { kind: 'target', target: { kind: 'station', grid, latitude, longitude, callsign: station.callsign } };
}

/** A locator as it is written: "JN58td". */
function normaliseGrid(text: string): string {
  const locator = text.trim();
  return locator.slice(0, 4).toUpperCase() + locator.slice(4, 6).toLowerCase() + locator.slice(6, 8);
}

/** Where the station was last heard by itself, under whatever SSID. */
export function hereByBeacon(call: string, stations: readonly Heard[]): GridHere | null {
  const own = stations.find((station) => call !== '' && baseOf(station.callsign) === call && isPlaced(station));
  return own && isPlaced(own) ? hereAt(own, own.callsign) : null;
}

export function hereAt({ latitude, longitude }: LatLon, callsign: string | null = null): GridHere | null {
  const grid = toGrid(latitude, longitude);
  return grid === null ? null : { latitude, longitude, grid, callsign };
}

/** How far it is and in which direction, in words: "1,234.5 km NE" and "45° true". */
export function describeGridRange(
  here: LatLon,
  target: LatLon,
  units: Pick<UnitSet, 'distance'>,
): { readonly range: string; readonly heading: string } {
  return {
    range: rangeLabel(units.distance(distanceKm(here, target)), bearingLabel(here, target)),
    heading: t('grid.qrb.degrees', { degrees: Math.round(bearingDegrees(here, target)) }),
  };
}

/** A call without an SSID means whichever of its stations told its place last. */
function findStation(callsign: string, stations: readonly Heard[]): Placed | null {
  const placed = stations.filter(isPlaced);
  const named = placed.find((station) => station.callsign === callsign);
  if (named || callsign.includes('-')) return named ?? null;
  return placed
    .filter((station) => baseOf(station.callsign).toUpperCase() === callsign)
    .reduce<Placed | null>((newest, next) => (newest && placedAt(newest) >= placedAt(next) ? newest : next), null);
}

function isPlaced(station: Heard): station is Placed {
  return station.latitude !== null && station.longitude !== null;
}

function placedAt({ lastPositionAt }: Placed): number {
  return lastPositionAt ?? 0;
}

function baseOf(callsign: string): string {
  return callsign.split('-', 1)[0] ?? '';
}
