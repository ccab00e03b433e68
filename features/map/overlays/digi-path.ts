import { hopIsStation, pathHops } from '../../../core';
import type { PacketCopy, Station, StoredPacket } from '../../../storage';
import { type LngLat, quickDistanceMetres, unwrapLongitudes } from '../../map-drawing/map-geometry';

/** One way in which a packet arrived. */
export interface PathArrival {
  readonly path: string;
  /** The station that received it from the radio, where that is known. */
  readonly receiver: string | null;
}

/** A way that packets took, as far as it can be drawn. */
export interface DigiPath {
  readonly key: string;
  /** From the sender over the digipeaters to the receiver, and on past the date line; two at least. */
  readonly points: readonly LngLat[];
  /** The digipeaters that have a place on the map. */
  readonly hops: readonly string[];
  /** Those from the first one on that has none. */
  readonly unplaced: readonly string[];
  /** Null when the way is drawn only up to a digipeater. */
  readonly receiver: string | null;
}

/** Where a station stands, by the callsign that a path names. */
export type PlaceOf = (callsign: string) => LngLat | null;

type Copy = Pick<PacketCopy, 'path' | 'igate' | 'qConstruct' | 'isLocalRF'>;
type LoggedPacket = Copy & Pick<StoredPacket, 'id' | 'source' | 'sentByUs'>;

/** The internet gateways that write these heard the packet on the radio. */
const FROM_RADIO: readonly (string | null)[] = ['qAR', 'qAO', 'qAo'];

function heardOnRadio(qConstruct: string | null): boolean {
  return FROM_RADIO.includes(qConstruct);
}

/** The own callsign, if it stands on the map as a place where packets arrive. */
export function selfOnMap(
  stations: readonly Pick<Station, 'callsign' | 'latitude'>[],
  callsign: string | null,
): string | null {
  const isSelf = (station: Pick<Station, 'callsign' | 'latitude'>) =>
    station.callsign === callsign && station.latitude !== null;
  return stations.some(isSelf) ? callsign : null;
}

/** How packets and their copies arrived, in the order of the packets. */
export function arrivalsWithCopies(
  packets: readonly LoggedPacket[],
  copies: ReadonlyMap<number, readonly Copy[]>,
  self: string | null,
): readonly PathArrival[] {
  return packets.flatMap((packet) => [
    { path: packet.path, receiver: packet.sentByUs ? null : receiverOf(packet, packet.source, self) },
    ...(copies.get(packet.id) ?? []).map((copy) => ({
      path: copy.path,
      receiver: receiverOf(copy, packet.source, self),
    })),
  ]);
}

function receiverOf({ igate, qConstruct, isLocalRF }: Copy, source: string, self: string | null): string | null {
  const heardBySelf = isLocalRF ? self : null;
  const heardByGate = heardOnRadio(qConstruct) ? igate : null;
  const receiver = igate ? heardByGate : heardBySelf;
  return receiver === source ? null : receiver;
}

/** The ways from a place that the arrivals tell of, without those that are the beginning of another one. */
export function buildDigiPaths(
  origin: LngLat,
  arrivals: readonly PathArrival[],
  placeOf: PlaceOf,
  most = Number.POSITIVE_INFINITY,
): readonly DigiPath[] {
  const seen = new Set<string>();
  const paths: DigiPath[] = [];
  for (const { path, receiver } of arrivals) {
    const repeaters = repeatersOf(path);
    const signature = `${repeaters.join(',')}>${receiver ?? ''}`;
    if (signature === '>' || seen.has(signature)) continue;
    seen.add(signature);
    const placed = placePath(origin, repeaters, receiver, placeOf);
    if (placed.points.length > 1) paths.push(placed);
  }
  const chains = paths.map(({ hops, receiver }) => (receiver === null ? hops : [...hops, `>${receiver}`]));
  const isPartOfAnother = (chain: readonly string[], index: number) =>
    chains.some(
      (other, place) =>
        place !== index &&
        chain.every((hop, step) => other[step] === hop) &&
        (other.length > chain.length || place < index),
    );
  return paths.filter((_, index) => !isPartOfAnother(chains[index]!, index)).slice(0, most);
}

function repeatersOf(path: string): readonly string[] {
  return pathHops(path)
    .filter(({ kind }) => kind === 'used')
    .map(({ name }) => name);
}

function placePath(origin: LngLat, repeaters: readonly string[], receiver: string | null, placeOf: PlaceOf): DigiPath {
  const points = [origin];
  for (const repeater of repeaters) {
    const place = placeOf(repeater);
    if (!place) break;
    points.push(place);
  }
  const hops = repeaters.slice(0, points.length - 1);
  const unplaced = repeaters.slice(hops.length);
  const end = receiver !== null && unplaced.length === 0 ? placeOf(receiver) : null;
  if (end) points.push(end);
  const reached = end ? receiver : null;
  return {
    key: reached === null ? repeaters.join(',') : `${repeaters.join(',')}>${reached}`,
    points: unwrapLongitudes(points),
    hops,
    unplaced,
    receiver: reached,
  };
}

/** Why a report's way can't be drawn. */
export type RouteGap =
  /** A digipeater repeated it under a general alias. */
  { readonly kind: 'unnamed' } | { readonly kind: 'unplaced'; readonly digi: string };

/** Null for a report that nobody repeated, or whose first digipeater has a place. */
export function whyNoRoute(path: string, placeOf: PlaceOf): RouteGap | null {
  const first = pathHops(path).find(({ kind }) => kind === 'used');
  if (!first || placeOf(first.name)) return null;
  return hopIsStation(first) ? { kind: 'unplaced', digi: first.name } : { kind: 'unnamed' };
}

export function routeLengthMetres(points: readonly LngLat[]): number {
  return legsOf(points).reduce((sum, { metres }) => sum + metres, 0);
}

/** The beginning of a route, up to a share of its length. Always a line, if only one of no length. */
export function partialPath(points: readonly LngLat[], share: number): readonly LngLat[] {
  const length = routeLengthMetres(points);
  if (share >= 1 && length > 0) return points;
  const start = points[0]!;
  const part = [start];
  let left = Math.max(share, 0) * length;
  for (const { from, to, metres } of legsOf(points)) {
    if (left < metres) {
      const along = left / metres;
      if (along > 0) part.push([from[0] + (to[0] - from[0]) * along, from[1] + (to[1] - from[1]) * along]);
      break;
    }
    left -= metres;
    if (metres > 0) part.push(to);
  }
  return part.length > 1 ? part : [start, start];
}

function legsOf(points: readonly LngLat[]) {
  return points.slice(1).map((to, index) => {
    const from = points[index]!;
    return { from, to, metres: quickDistanceMetres(from[1], from[0], to[1], to[0]) };
  });
}
