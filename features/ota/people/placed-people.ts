import { distanceKm, type LatLon } from '../../../foundation/great-circle';
import { type UnitSystem, unitsFor } from '../../../foundation/locale/format-measure';
import { parseGrid } from '../../grid/maidenhead';
import { baseOf } from '../bot/calls';

export type OtaRole = 'host' | 'worked' | 'chasing' | 'called';

/** Somebody on an op. "called" stands for a station that called, as the site tells, but was never passed on. */
export interface OtaPerson {
  readonly callsign: string;
  readonly role: OtaRole;
  readonly grid: string | null;
  /** Where the programme's site has them. */
  readonly fix?: LatLon | null;
}

export interface OtaPlacedPerson extends LatLon {
  readonly callsign: string;
  readonly role: OtaRole;
  /** The middle of a grid square. */
  readonly estimated: boolean;
  readonly source: 'heard' | 'server' | 'grid';
}

export interface OtaOpDistance {
  readonly km: number;
  readonly counted: number;
}

export interface OtaDistanceFigure {
  readonly value: string;
  readonly unit: string;
}

/** Who stands out when a station has several parts on an op, and who is drawn on top. */
const ROLE_RANK: Readonly<Record<OtaRole, number>> = { called: 0, chasing: 1, worked: 2, host: 3 };

/** One person for each station, whatever SSIDs it used. */
export function mergeOtaPeople(people: readonly OtaPerson[]): readonly OtaPerson[] {
  const merged = new Map<string, OtaPerson>();
  for (const { callsign: written, role, grid: square, fix: reported } of people) {
    const callsign = written.trim().toUpperCase();
    if (callsign === '') continue;
    const grid = square?.trim() || null;
    const fix = isPlace(reported) ? reported : null;
    const known = merged.get(baseOf(callsign));
    merged.set(baseOf(callsign), {
      callsign: known && (known.callsign.includes('-') || !callsign.includes('-')) ? known.callsign : callsign,
      role: known && ROLE_RANK[known.role] >= ROLE_RANK[role] ? known.role : role,
      grid: known?.grid ?? grid,
      fix: known?.fix ?? fix,
    });
  }
  return [...merged.values()];
}

/** Where everybody is, the host last and so on top. With `preferGrid`, what was heard since counts least. */
export function placeOtaPeople(
  people: readonly OtaPerson[],
  heardPosition: (callsign: string) => LatLon | null,
  { preferGrid = false }: { readonly preferGrid?: boolean } = {},
): readonly OtaPlacedPerson[] {
  const placed = mergeOtaPeople(people).flatMap(({ callsign, role, grid, fix }): OtaPlacedPerson[] => {
    const place = (at: LatLon | null | undefined, source: OtaPlacedPerson['source']) =>
      isPlace(at) && { at, source, estimated: source === 'grid' };
    const heard = place(heardPosition(callsign), 'heard');
    const server = place(fix, 'server');
    const square = place(parseGrid(grid ?? ''), 'grid');
    const best = preferGrid ? server || square || heard : heard || server || square;
    if (!best) return [];
    const { at, source, estimated } = best;
    return [{ callsign, role, latitude: at.latitude, longitude: at.longitude, estimated, source }];
  });
  return placed.sort((a, b) => ROLE_RANK[a.role] - ROLE_RANK[b.role]);
}

function isPlace(at: LatLon | null | undefined): at is LatLon {
  return at != null && Number.isFinite(at.latitude) && Number.isFinite(at.longitude);
}

/** How far the op has reached to these chasers, all ways together. */
export function opDistance(placed: readonly OtaPlacedPerson[], callsigns: readonly string[]): OtaOpDistance | null {
  const host = placed.find(({ role }) => role === 'host');
  if (!host) return null;
  const byCall = new Map(placed.map((person) => [baseOf(person.callsign), person]));
  const reached = callsigns
    .flatMap((callsign) => byCall.get(baseOf(callsign)) ?? [])
    .filter((person) => person !== host);
  if (reached.length === 0) return null;
  return { km: reached.reduce((sum, person) => sum + distanceKm(host, person), 0), counted: reached.length };
}

/** A distance as a figure and its unit, to be written apart. */
export function distanceFigure(km: number, system: UnitSystem): OtaDistanceFigure {
  const units = unitsFor(system);
  const unit = units.distanceUnit;
  return { value: units.distance(km, { whole: true }).slice(0, -unit.length - 1), unit };
}
