import { formatCallsign } from '../../core';
import type { LatLon } from '../../foundation/great-circle';
import { repeatersOfPath } from '../heard/path-rules';
import type { SqlDatabase, SqlRow } from '../sql';
import { numberOf, queryOne } from '../sql-values';
import { haversineMeters } from './distances';
import type { StatsStore } from './stats-store';

/** How old a track point may be to stand for the place from which the station transmitted. */
export const ORIGIN_MAX_AGE_MS = 1_800_000;
/** A longer hop is a wrong position, not a radio path. */
export const MAX_REACH_LEG_M = 1_000_000;

/** The most digits left out of a position that still measures a distance. */
const MAX_AMBIGUITY = 1;
/** With these the gate says that it heard the packet on the radio itself. */
const GATED_FROM_RADIO = new Set(['qAR', 'qAr', 'qAo', 'qAO']);

/** A packet that the station sent. */
export interface EchoOrigin {
  readonly call: string;
  readonly ssid: number;
  readonly at: number;
  readonly position?: LatLon & { readonly ambiguity?: number };
  /** An object stands elsewhere than the station that reports it. */
  readonly isObject: boolean;
}

/** One copy of it as it was heard back. */
export interface EchoCopy {
  readonly path: string;
  readonly igate: string | null;
  readonly qConstruct: string | null;
}

export interface EchoMeasure {
  /** The hops that no earlier copy had shown. */
  readonly newLegsM: readonly number[];
  readonly reachM: number | null;
  readonly newCarriers: readonly { readonly call: string; readonly meters: number | null }[];
}

/**
 * Counts how far a transmission of the station travelled, as its newest copy shows. Called for every copy with all
 * copies so far, the newest last, it counts each hop and each carrier once.
 */
export async function countEcho(
  database: SqlDatabase,
  store: StatsStore,
  origin: EchoOrigin,
  copies: readonly EchoCopy[],
): Promise<void> {
  const copy = copies.at(-1);
  if (!copy || carriersOfCopy(copy).every((carrier) => carrier === null)) return;
  const measure = measureEcho({
    origin: await transmissionOrigin(database, origin),
    originCall: formatCallsign(origin),
    copy,
    earlier: copies.slice(0, -1),
    positions: await carrierPositions(database, copies),
  });
  const { at } = origin;
  for (const meters of measure.newLegsM) {
    store.note('airM', meters, at);
    store.note('airLegs', 1, at);
  }
  if (measure.reachM !== null) store.note('reachM', measure.reachM, at);
  for (const { call, meters } of measure.newCarriers) store.touch('carried', call, at, { meters });
}

/** The stations that carried a copy, in order; null for a digipeater that answered to a general alias. */
export function carriersOfCopy(copy: EchoCopy): readonly (string | null)[] {
  const repeaters = repeatersOfPath(copy.path) ?? [];
  const gate = copy.igate?.trim().toUpperCase();
  return gate && GATED_FROM_RADIO.has(copy.qConstruct ?? '') ? [...repeaters, gate] : repeaters;
}

/** The station itself on a route: the carriers after it have names. */
const ORIGIN = '';

export function measureEcho(echo: {
  readonly origin: LatLon | undefined;
  readonly originCall: string;
  readonly copy: EchoCopy;
  readonly earlier: readonly EchoCopy[];
  readonly positions: ReadonlyMap<string, LatLon>;
}): EchoMeasure {
  const { origin, copy, earlier, positions } = echo;
  const originCall = echo.originCall.toUpperCase();
  const routeOf = (heard: EchoCopy) => [ORIGIN, ...carriersOfCopy(heard).filter((carrier) => carrier !== originCall)];
  const lengthOf = (from: string, to: string): number | null => {
    const [start, end] = [from, to].map((name) => (name === ORIGIN ? origin : positions.get(name)));
    const meters = start && end ? haversineMeters(start, end) : 0;
    return meters > 0 && meters <= MAX_REACH_LEG_M ? meters : null;
  };

  const earlierRoutes = earlier.map(routeOf);
  const earlierLegs = new Set(earlierRoutes.flatMap((route) => [...legsOf(route).keys()]));
  const earlierCarriers = new Set(earlierRoutes.flat());
  const route = routeOf(copy);
  const carriers = [...new Set(route)].filter((name): name is string => name !== null && name !== ORIGIN);
  const reaches = carriers.map((call) => ({ call, meters: lengthOf(ORIGIN, call) }));
  const reachM = Math.max(0, ...reaches.map(({ meters }) => meters ?? 0));
  return {
    newLegsM: [...legsOf(route)]
      .filter(([leg]) => !earlierLegs.has(leg))
      .map(([, [from, to]]) => lengthOf(from, to))
      .filter((meters) => meters !== null),
    reachM: reachM > 0 ? reachM : null,
    newCarriers: reaches.filter(({ call }) => !earlierCarriers.has(call)),
  };
}

/** The hops between named stations. An unnamed digipeater could be anywhere, so the hops beside it aren't known. */
function legsOf(route: readonly (string | null)[]): ReadonlyMap<string, readonly [from: string, to: string]> {
  const legs = new Map<string, readonly [string, string]>();
  for (const [index, to] of route.entries()) {
    const from = route[index - 1];
    if (from !== undefined && from !== null && to !== null && from !== to) legs.set(`${from}>${to}`, [from, to]);
  }
  return legs;
}

/** Where the station stood when it transmitted: as the packet says, or else as its newest track point does. */
async function transmissionOrigin(database: SqlDatabase, origin: EchoOrigin): Promise<LatLon | undefined> {
  const { position, call, ssid, at } = origin;
  if (position && !origin.isObject) {
    const exact = (position.ambiguity ?? 0) <= MAX_AMBIGUITY;
    return exact && Number.isFinite(position.latitude) && Number.isFinite(position.longitude) ? position : undefined;
  }
  return placeOf(
    await queryOne(
      database,
      `SELECT latitude, longitude, ambiguity FROM positions
       WHERE call = ? AND ssid = ? AND at BETWEEN ? AND ? ORDER BY at DESC LIMIT 1`,
      [call, ssid, at - ORIGIN_MAX_AGE_MS, at],
    ),
  );
}

async function carrierPositions(
  database: SqlDatabase,
  copies: readonly EchoCopy[],
): Promise<ReadonlyMap<string, LatLon>> {
  const positions = new Map<string, LatLon>();
  for (const carrier of new Set(copies.flatMap(carriersOfCopy))) {
    if (carrier === null) continue;
    // Names from the internet keep letters after their dash; only a number there is an SSID.
    const [, call = carrier, ssid = '0'] = /^(.+)-(\d+)$/.exec(carrier) ?? [];
    const place = placeOf(
      await queryOne(database, 'SELECT latitude, longitude, ambiguity FROM stations WHERE call = ? AND ssid = ?', [
        call,
        Number(ssid),
      ]),
    );
    if (place) positions.set(carrier, place);
  }
  return positions;
}

function placeOf(row: SqlRow | undefined): LatLon | undefined {
  if (typeof row?.latitude !== 'number' || typeof row.longitude !== 'number') return undefined;
  return numberOf(row.ambiguity) <= MAX_AMBIGUITY ? { latitude: row.latitude, longitude: row.longitude } : undefined;
}
