/*
 * Finds what a tap on the map touches by comparing distances in metres. Each reach is given in
 * points of the screen and turned into metres for the zoom and latitude of the tap, so it feels
 * the same at every zoom. Symbols and origin links go through one sorted list that may yield
 * several targets, trails give a list of their own, and track points and clusters give just the
 * nearest. The functions keep no state, and it is up to the caller which kind of hit goes first.
 */
import type { AprsObject, Station, TrackPoint } from '../../../storage';
import {
  type LngLat,
  metresPerPoint,
  nearestOnPath,
  quickDistanceMetres,
  segmentHit,
} from '../../map-drawing/map-geometry';
import type { MapLayers } from '../../map-drawing/map-options';
import { type MapTarget, targetKey, targetPosition } from '../../map-drawing/map-target';
import { MARKER_ICON_PT } from '../../map-drawing/markers';
import type { TrailPath } from '../../map-drawing/trails';
import type { WorldMapData } from '../../world/world-features';
import type { OriginLink } from './map-content';

/** How near to a tap things have to be, in points of the screen. */
const TAP_PT = 60;
/**
 * Measured from the nearest target's own position, not from the tap.
 */
const STACK_PT = 44;
const TRAIL_PT = 18;
const TRACK_POINT_PT = 22;
/** A tap on a symbol means that one, when the next is far enough away. */
const SURE_HIT_PT = MARKER_ICON_PT / 2 + 5;
/**
 * How much further from the tap the next target must be than the nearest for a sure hit to stand
 * alone.
 */
const SURE_GAP_PT = 22;

export interface Tap {
  readonly at: LngLat;
  readonly zoom: number;
}

export interface TapContents {
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
  readonly layers: Pick<MapLayers, 'stations' | 'objects'>;
  readonly originLinks: readonly OriginLink[];
  readonly stationIndex: ReadonlyMap<string, Station>;
  /** Null while the map doesn't show it. */
  readonly world: WorldMapData | null;
}

interface Hit {
  readonly target: MapTarget;
  readonly metres: number;
}

interface TapHits {
  readonly targets: readonly MapTarget[];
  /** To the nearest of them; infinite without any. */
  readonly metres: number;
}

/**
 * The infinite distance lets a caller compare without a special case: a track point within reach
 * is then nearer than no symbol.
 */
const NOTHING: TapHits = { targets: [], metres: Number.POSITIVE_INFINITY };

/** What was tapped. Several when they stand too close together to tell which was meant. */
export function targetsAt(tap: Tap, contents: TapContents): TapHits {
  const perPoint = metresPerPoint(tap.zoom, tap.at[1]);
  // The sort keeps the order of equals: stations before objects, and both before what others heard.
  const hits = candidates(tap, contents)
    .filter(({ metres }) => metres <= TAP_PT * perPoint)
    .sort((a, b) => a.metres - b.metres);
  // A link can be hit far from its station, so the stack is gathered around the station's position
  // and not around the touched part of the line. A station known by its link may have no position,
  // hence the check.
  const nearest = hits[0];
  const place = nearest && targetPosition(nearest.target);
  if (!nearest || !place) return NOTHING;

  // Keeps the first hit for each key. As hits are sorted, a station found both by its symbol and
  // by its link counts once, with the shorter distance, and the map's insertion order stays
  // nearest first.
  const stack = new Map<string, Hit>();
  for (const hit of hits) {
    const position = targetPosition(hit.target);
    if (!position || distance(place, position) > STACK_PT * perPoint) continue;
    const key = targetKey(hit.target);
    if (!stack.has(key)) stack.set(key, hit);
  }
  const [first, second] = [...stack.values()];
  // With hits at 5 and 30 points the gap is 25, so only the first is meant. At 0 and 10 the gap is
  // too small and both are returned. A lone target needs no sure hit, since the list then holds
  // just that one.
  const isSure =
    nearest.metres <= SURE_HIT_PT * perPoint && !!second && second.metres - nearest.metres >= SURE_GAP_PT * perPoint;
  return {
    targets: isSure ? [first!.target] : [...stack.values()].map(({ target }) => target),
    metres: nearest.metres,
  };
}

/** Whether a tap means something that stands by itself at a place. */
export function isUnder(tap: Tap, place: LngLat): boolean {
  return distance(tap.at, place) <= TAP_PT * metresPerPoint(tap.zoom, tap.at[1]);
}

/**
 * Collects everything that could be hit, without regard to reach. The order of the lists matters,
 * because it decides between targets at equal distances.
 */
function candidates({ at }: Tap, contents: TapContents): Hit[] {
  const { stations, objects, layers, originLinks, stationIndex, world } = contents;
  const placed = (target: MapTarget): Hit[] => {
    const position = targetPosition(target);
    return position ? [{ target, metres: distance(at, position) }] : [];
  };
  // The distance is that to the line, but the target is the station itself. Links count even when
  // the stations layer is off, and one whose callsign isn't in the index is dropped.
  const linked = ({ callsign, from, to }: OriginLink): Hit[] => {
    const station = stationIndex.get(callsign);
    if (!station) return [];
    const { metres } = segmentHit(at[1], at[0], from[1], from[0], to[1], to[0]);
    return [{ target: { kind: 'station', station }, metres }];
  };
  return [
    ...(layers.stations ? stations.flatMap((station) => placed({ kind: 'station', station })) : []),
    ...originLinks.flatMap(linked),
    ...(layers.objects ? objects.flatMap((object) => placed({ kind: 'object', object })) : []),
    ...(world?.points ?? []).flatMap((point) => placed({ kind: 'world', point })),
  ];
}

/** Where the dot or the group of stations is that was tapped. */
export function clusterAt(tap: Tap, world: WorldMapData | null): LngLat | null {
  const reach = TAP_PT * metresPerPoint(tap.zoom, tap.at[1]);
  let nearest: { readonly at: LngLat; readonly metres: number } | null = null;
  // The lists share one running nearest. The comparison is strict, so at equal distances the
  // earlier list wins.
  for (const list of world ? [world.dots, world.moreDots, world.clusters] : []) {
    for (const { longitude, latitude } of list) {
      const metres = distance(tap.at, [longitude, latitude]);
      if (metres <= reach && (!nearest || metres < nearest.metres)) nearest = { at: [longitude, latitude], metres };
    }
  }
  return nearest?.at ?? null;
}

/** The stations whose trails were tapped, nearest first. */
export function trailsAt(tap: Tap, paths: readonly TrailPath[], stations: readonly Station[]): readonly MapTarget[] {
  const [longitude, latitude] = tap.at;
  const reach = TRAIL_PT * metresPerPoint(tap.zoom, latitude);
  // Only stations passed in can be found, so a trail whose callsign isn't among them is skipped
  // even right under the tap.
  const byCallsign = new Map(stations.map((station) => [station.callsign, station]));
  return paths
    .flatMap(({ callsign, segments }) => {
      const station = byCallsign.get(callsign);
      const hit = station && nearestOnPath(latitude, longitude, segments);
      // The hit also brings the nearest place on the trail, which goes into the target as the
      // place that was touched.
      return hit && hit.metres <= reach ? [{ station, ...hit }] : [];
    })
    .sort((a, b) => a.metres - b.metres)
    .map(({ station, at }) => ({ kind: 'trail', station, at }));
}

/**
 * The nearest point of the track within reach, or null. Of two equally near, the earlier in the
 * track is kept. The distance is returned too, so that the caller can weigh it against a symbol's.
 */
export function trackPointAt(
  tap: Tap,
  track: readonly TrackPoint[],
): { readonly point: TrackPoint; readonly metres: number } | null {
  const reach = TRACK_POINT_PT * metresPerPoint(tap.zoom, tap.at[1]);
  let nearest: { readonly point: TrackPoint; readonly metres: number } | null = null;
  for (const point of track) {
    const metres = distance(tap.at, [point.longitude, point.latitude]);
    if (metres <= reach && (!nearest || metres < nearest.metres)) nearest = { point, metres };
  }
  return nearest;
}

/**
 * Positions hold longitude first, while the geometry function takes latitude first; swapping them
 * here keeps the callers in one order.
 */
function distance([fromLongitude, fromLatitude]: LngLat, [toLongitude, toLatitude]: LngLat): number {
  return quickDistanceMetres(fromLatitude, fromLongitude, toLatitude, toLongitude);
}
