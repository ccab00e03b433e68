import { isRecord } from '../../../foundation/json';
import { isFiniteNumber } from '../../../foundation/state/stored-values';
import type { OtaPlacedPerson } from './placed-people';

/** Where a chaser was during an op. */
export interface OtaOpPlace {
  readonly callsign: string;
  readonly latitude: number;
  readonly longitude: number;
}

/** Stations move on; where the chasers of an op were then is kept with the op, which its beginning names. */
export interface OpPlacesService {
  placesOf(startedAt: number): Promise<readonly OtaOpPlace[]>;
  /** Whoever is missing this time stays where they were. */
  remember(startedAt: number, places: readonly OtaOpPlace[]): Promise<void>;
}

/** The station's settings in its database. */
interface StoredJson {
  readStoredJson(key: string, fallback: unknown): Promise<unknown>;
  writeStoredJson(key: string, value: unknown): Promise<void>;
}

const OTA_OP_PLACES_KEY = 'ota.opPlaces';
const MAX_OPS = 100;

type PlacesByOp = Readonly<Record<string, readonly OtaOpPlace[]>>;

export function opPlacesService(preferences: () => StoredJson): OpPlacesService {
  // One after another, so that two windows don't write over what the other has just remembered.
  let last: Promise<void> = Promise.resolve();
  const read = async () => readPlacesStore(await preferences().readStoredJson(OTA_OP_PLACES_KEY, {}));
  return {
    placesOf: async (startedAt) => (await read())[startedAt] ?? [],
    remember(startedAt, places) {
      last = last
        .then(async () => {
          const known = await read();
          const next = rememberPlaces(known, startedAt, places);
          if (next !== known) await preferences().writeStoredJson(OTA_OP_PLACES_KEY, next);
        })
        // The next change of places brings them again.
        .catch(() => undefined);
      return last;
    },
  };
}

/** What is worth remembering of the people on an op; grid squares are known anyway. */
export function exactPlaces(placed: readonly OtaPlacedPerson[]): readonly OtaOpPlace[] {
  const rounded = (degrees: number) => Math.round(degrees * 100_000) / 100_000;
  return placed
    .filter(({ source }) => source !== 'grid')
    .map(({ callsign, latitude, longitude }) => ({
      callsign,
      latitude: rounded(latitude),
      longitude: rounded(longitude),
    }))
    .sort(byCallsign);
}

/** The same record when there is nothing new. */
export function rememberPlaces(known: PlacesByOp, startedAt: number, places: readonly OtaOpPlace[]): PlacesByOp {
  const ofOp = new Map((known[startedAt] ?? []).map((place) => [place.callsign, place]));
  const news = places.filter(({ callsign, latitude, longitude }) => {
    const before = ofOp.get(callsign);
    return before?.latitude !== latitude || before.longitude !== longitude;
  });
  if (news.length === 0) return known;
  for (const place of news) ofOp.set(place.callsign, place);
  const next: PlacesByOp = { ...known, [startedAt]: [...ofOp.values()].sort(byCallsign) };
  return Object.fromEntries(
    Object.entries(next)
      .sort(([a], [b]) => Number(b) - Number(a))
      .slice(0, MAX_OPS),
  );
}

export function readPlacesStore(stored: unknown): PlacesByOp {
  const ops = new Map<string, readonly OtaOpPlace[]>();
  for (const [startedAt, places] of Object.entries(isRecord(stored) ? stored : {})) {
    if (/^\d+$/.test(startedAt) && Array.isArray(places)) ops.set(startedAt, places.filter(isPlace));
  }
  return Object.fromEntries(ops);
}

function isPlace(value: unknown): value is OtaOpPlace {
  return (
    isRecord(value) &&
    typeof value.callsign === 'string' &&
    isFiniteNumber(value.latitude) &&
    isFiniteNumber(value.longitude)
  );
}

function byCallsign(a: OtaOpPlace, b: OtaOpPlace): number {
  return a.callsign.localeCompare(b.callsign);
}
