/*
 * Turns stations, objects and world points into rows of one list, and picks and orders those rows.
 * `entriesInView` filters the heard things first and makes rows only of what passes, through an
 * `EntryMaker` that reuses earlier rows. `withWorld` adds what only the back-end heard.
 * `findEntries` and `sortEntries` then work with fields prepared when a row was made, and none of
 * these functions changes the arrays it is given.
 */
import type { ViewFilter } from '../../../engine/view-filter';
import { distanceKm, type LatLon } from '../../../foundation/great-circle';
import type { AprsObject, Station, WorldPoint } from '../../../storage';
import { objectMatches, stationMatches } from '../../packets/view-filter-matching';
import type { WorldStation } from '../../world/world-answers';
import { worldName } from '../../world/world-names';
import { type DeviceLookups, deviceLabel, stationDevice } from '../device-label';
import type { ParsedFrequency } from '../mobiles/parse-frequency';
import { parseFrequency } from '../mobiles/parse-frequency';

interface Entry {
  /**
   * Prefixed by kind with "sta:", "obj:" or "wld:", so a station and an object of the same name
   * stay apart.
   */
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
  /**
   * Null when both the comment and the status are blank.
   */
  readonly said: string | null;
  readonly device: string | null;
}

interface ObjectEntry extends Entry {
  readonly kind: 'object';
  readonly object: AprsObject;
}

/** What only the back-end heard. */
interface WorldEntry extends Entry {
  readonly kind: 'world';
  readonly world: Pick<WorldPoint, 'id' | 'object' | 'symbol'>;
}

/** A row of the list of everything heard. */
export type StationListEntry = StationEntry | ObjectEntry | WorldEntry;

/** What a row is about. The same station may have been heard here and by the back-end. */
export function subjectOf(entry: StationListEntry): string {
  // The key of a station or object heard here already is its subject. A world entry is given the
  // same form, so the two can be compared.
  if (entry.kind !== 'world') return entry.key;
  const { id, object } = entry.world;
  return object ? `obj:${worldName(id)}` : `sta:${id}`;
}

/** What a station says of itself. */
export function stationSaid(comment: string | null, status: string | null): string | null {
  // `||` and not `??`, because a comment of spaces trims to an empty text and must give way to the
  // status.
  return comment?.trim() || status?.trim() || null;
}

/** Makes the rows, each only once for as long as its station or object stays the same. */
export class EntryMaker {
  /**
   * A row keeps the device name it was made with, so other answers from the lookups show only in
   * rows that are made afterwards.
   */
  private readonly lookups: DeviceLookups;
  /**
   * Rows are found by object identity: a station changed in place would keep its old row, so a
   * change has to arrive as a new object. The keys are weak, so a row goes when its station does,
   * even though it refers to it.
   */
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
  // This comment no longer has the characters that name the device, so neither the row's text nor
  // the search shows them.
  const { info, comment } = stationDevice(station, lookups);
  const device = deviceLabel(info);
  const frequency = parseFrequency(comment, status);
  // With no device all four are undefined, and `haystack` leaves them out.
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

/**
 * Accepts two shapes, told apart by whether there is a `heardAt`. The frequency is null, so these
 * rows drop out when only entries with a frequency are wanted. Rows are made anew on each call and
 * not kept.
 */
export function worldEntry(found: WorldPoint | WorldStation): StationListEntry {
  const { id, object, symbol } = found;
  return {
    kind: 'world',
    key: `wld:${id}`,
    world: { id, object, symbol },
    frequency: null,
    position: positionOf(found),
    heardAt: 'heardAt' in found ? found.heardAt : found.reportedAt,
    pinned: false,
    haystack: haystack(worldName(id)),
  };
}

/** What was heard here stands for itself. */
export function withWorld(
  heard: readonly StationListEntry[],
  world: readonly StationListEntry[],
): readonly StationListEntry[] {
  // Gives back the same array, so a caller that compares by identity sees no change.
  if (world.length === 0) return heard;
  // With "sta:N1NEW" heard here, a world station with the id N1NEW is left out. World entries are
  // not compared with each other.
  const known = new Set(heard.map(subjectOf));
  return [...heard, ...world.filter((entry) => !known.has(subjectOf(entry)))];
}

/**
 * Compared with null because 0 is a valid latitude and longitude.
 */
function positionOf({ latitude, longitude }: Pick<Station, 'latitude' | 'longitude'>): LatLon | null {
  return latitude === null || longitude === null ? null : { latitude, longitude };
}

/**
 * Empty texts, null and false are dropped. Single spaces join the rest, so a search can run across
 * neighbouring fields, such as "145.500 MHZ T088" from a label and its tone.
 */
function haystack(...texts: readonly (string | false | null | undefined)[]): string {
  return texts.filter(Boolean).join(' ').toUpperCase();
}

// ---- What the list shows of them.

export const ENTRY_KINDS = ['all', 'stations', 'objects'] as const;
/**
 * Follows the list above. `findEntries` treats a kind other than "all" and "objects" as stations,
 * so a new one needs a rule there.
 */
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
  // The callsign is put in capitals before the check, so the set has to hold capitals too.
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
  // A blank search becomes an empty text, which every haystack includes, so it holds nothing back.
  const sought = search.trim().toUpperCase();
  return entries.filter(
    (entry) =>
      (kind === 'all' || (kind === 'objects') === isObject(entry)) &&
      (!onFrequency || entry.frequency !== null) &&
      entry.haystack.includes(sought),
  );
}

/**
 * World entries count as objects or stations by their own flag, so the choice of kind covers them
 * too.
 */
function isObject(entry: StationListEntry): boolean {
  return entry.kind === 'object' || (entry.kind === 'world' && entry.world.object);
}

/** Pinned stations first, then the nearest to `home`, or without one those that were heard last. */
export function sortEntries(entries: readonly StationListEntry[], home: LatLon | null): readonly StationListEntry[] {
  // Each distance is worked out once here instead of in every comparison. Without a home all are
  // 0, which leaves the order to the time heard.
  const ranked = entries.map((entry) => ({ entry, far: home ? distanceFrom(home, entry) : 0 }));
  // The test for equal distances has to come before the subtraction: two rows without a position
  // are both infinitely far, and infinity minus infinity is NaN, which is no order. Such rows are
  // sorted by time instead, latest first.
  ranked.sort(
    (a, b) =>
      Number(b.entry.pinned) - Number(a.entry.pinned) ||
      (a.far === b.far ? b.entry.heardAt - a.entry.heardAt : a.far - b.far),
  );
  return ranked.map(({ entry }) => entry);
}

/**
 * Infinity puts rows without a position behind those that have one, within the pinned and the
 * unpinned rows alike.
 */
function distanceFrom(home: LatLon, { position }: StationListEntry): number {
  return position ? distanceKm(home, position) : Number.POSITIVE_INFINITY;
}
