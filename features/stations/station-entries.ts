import type { ParsedFrequency } from '../../engine/features/stations';
import type { ViewFilter } from '../../engine/view-filter';
import { distanceKm, type LatLon } from '../../foundation/format-measure';
import type { AprsObject, Station } from '../../storage';
import { objectMatches, stationMatches } from '../packets/view-filter-matching';
import { type DeviceLookups, deviceLabel, stationDevice } from './device-label';
import { parseFrequency } from './parse-frequency';

interface Entry {
  readonly key: string;
  readonly frequency: ParsedFrequency | null;
  readonly position: LatLon | null;
  readonly heardAt: number;
  readonly pinned: boolean;
  /** Everything that a search may find, in capitals. */
  readonly haystack: string;
}

interface StationEntry extends Entry {
  readonly kind: 'station';
  readonly station: Station;
  readonly said: string | null;
  readonly device: string | null;
}

interface ObjectEntry extends Entry {
  readonly kind: 'object';
  readonly object: AprsObject;
}

/** A row of the list of everything heard. */
export type StationListEntry = StationEntry | ObjectEntry;

/** What a station says of itself. */
export function stationSaid(comment: string | null, status: string | null): string | null {
  return comment?.trim() || status?.trim() || null;
}

/** Makes the rows, each only once for as long as its station or object stays the same. */
export class EntryMaker {
  private readonly lookups: DeviceLookups;
  private readonly made = new WeakMap<Station | AprsObject, StationListEntry>();

  constructor(lookups: DeviceLookups) {
    this.lookups = lookups;
  }

  station(station: Station): StationListEntry {
    return this.made.get(station) ?? this.keep(station, stationEntry(station, this.lookups));
  }

  object(object: AprsObject): StationListEntry {
    return this.made.get(object) ?? this.keep(object, objectEntry(object));
  }

  private keep(heard: Station | AprsObject, entry: StationListEntry): StationListEntry {
    this.made.set(heard, entry);
    return entry;
  }
}

function stationEntry(station: Station, lookups: DeviceLookups): StationEntry {
  const { callsign, status, micEStatus, lastTocall, isWeather, lastHeardAt, pinned } = station;
  const { info, comment } = stationDevice(station, lookups);
  const device = deviceLabel(info);
  const frequency = parseFrequency(comment, status);
  const { vendor, model, os, className } = info ?? {};
  return {
    kind: 'station',
    key: `sta:${callsign}`,
    station,
    said: stationSaid(comment, status),
    device,
    frequency,
    position: positionOf(station),
    heardAt: lastHeardAt,
    pinned,
    haystack: haystack(
      ...[callsign, comment, status, micEStatus, frequency?.label, frequency?.tone],
      ...[device, vendor, model, os, className, lastTocall, isWeather && 'WEATHER'],
    ),
  };
}

function objectEntry(object: AprsObject): ObjectEntry {
  const { name, owner, comment, lastHeardAt } = object;
  const frequency = parseFrequency(comment);
  return {
    kind: 'object',
    key: `obj:${name}`,
    object,
    frequency,
    position: positionOf(object),
    heardAt: lastHeardAt,
    pinned: false,
    haystack: haystack(name, owner, comment, frequency?.label, frequency?.tone),
  };
}

function positionOf({ latitude, longitude }: Station | AprsObject): LatLon | null {
  return latitude === null || longitude === null ? null : { latitude, longitude };
}

function haystack(...texts: readonly (string | false | null | undefined)[]): string {
  return texts.filter(Boolean).join(' ').toUpperCase();
}

// ---- What the list shows of them.

export const ENTRY_KINDS = ['all', 'stations', 'objects'] as const;
type EntryKind = (typeof ENTRY_KINDS)[number];

interface HeardThings {
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
}

/** The rows that the view filter lets through: stations first, then objects. */
export function entriesInView(
  { stations, objects }: HeardThings,
  entries: EntryMaker,
  filter: ViewFilter,
  viaIss: ReadonlySet<string>,
  now: number,
): readonly StationListEntry[] {
  const heardViaIss = (callsign: string) => viaIss.has(callsign.toUpperCase());
  return [
    ...stations.filter((one) => stationMatches(filter, one, now, heardViaIss)).map((one) => entries.station(one)),
    ...objects.filter((one) => objectMatches(filter, one, now)).map((one) => entries.object(one)),
  ];
}

export interface Asked {
  readonly kind: EntryKind;
  readonly onFrequency: boolean;
  readonly search: string;
}

export function findEntries(
  entries: readonly StationListEntry[],
  { kind, onFrequency, search }: Asked,
): readonly StationListEntry[] {
  const sought = search.trim().toUpperCase();
  return entries.filter(
    (entry) =>
      (kind === 'all' || (kind === 'objects') === (entry.kind === 'object')) &&
      (!onFrequency || entry.frequency !== null) &&
      entry.haystack.includes(sought),
  );
}

/** Pinned stations first, then the nearest to `home`, or without one those that were heard last. */
export function sortEntries(entries: readonly StationListEntry[], home: LatLon | null): readonly StationListEntry[] {
  const ranked = entries.map((entry) => ({ entry, far: home ? distanceFrom(home, entry) : 0 }));
  ranked.sort(
    (a, b) =>
      Number(b.entry.pinned) - Number(a.entry.pinned) ||
      (a.far === b.far ? b.entry.heardAt - a.entry.heardAt : a.far - b.far),
  );
  return ranked.map(({ entry }) => entry);
}

function distanceFrom(home: LatLon, { position }: StationListEntry): number {
  return position ? distanceKm(home, position) : Number.POSITIVE_INFINITY;
}
