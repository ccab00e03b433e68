import type { AppEngine } from '../../engine/app-engine';
import { detached } from '../../foundation/detached';
import { halfTurn } from '../../foundation/great-circle';
import { timeOfDay } from '../../foundation/time/timing';
import type { Feature, FeatureCollection } from '../../native/map-view/api';
import { type Station, segmentTrack, type TrackOrigin, type TrackPoint } from '../../storage';
import { collection, feature } from './geojson';
import type { SettledView } from './map-camera';
import { type LngLat, unwrapLongitudes } from './map-geometry';
import { viewBox } from './view-box';

/** Where stations have been, by callsign, the oldest position first. Those that stood still have no trail. */
export type StationTrails = ReadonlyMap<string, readonly TrackPoint[]>;

export const NO_TRAILS: StationTrails = new Map();

export const TRAIL_REFRESH_MS = 15_000;
/** How far trails reach back while the filter has no limit: 6 hours. */
export const TRAIL_FALLBACK_WINDOW_MS = 21_600_000;
const EMPTY_MAP_RETRY_MS = 1500;
const ASKED_TOGETHER = 500;

export interface TrailFeatureSet {
  readonly geojson: FeatureCollection;
  /** The lines that a tap can hit. */
  readonly paths: readonly TrailPath[];
}

export interface TrailPath {
  readonly callsign: string;
  readonly segments: readonly (readonly LngLat[])[];
}

interface DrawnTrail {
  readonly opacity: number | undefined;
  readonly features: readonly Feature[];
  readonly path: TrailPath | null;
}

/** Most of ten thousand trails stay as they are from one time to the next. */
const drawnTrails = new WeakMap<readonly TrackPoint[], DrawnTrail>();

/** A line for each stretch that a station can have gone, and a dot for each report. Null when there is nothing to draw. */
export function buildTrailFeatures(
  trails: StationTrails,
  fades?: ReadonlyMap<string, number> | null,
): TrailFeatureSet | null {
  const features: Feature[] = [];
  const paths: TrailPath[] = [];
  for (const [callsign, points] of trails) {
    if (points.length < 2) continue;
    const opacity = fades?.get(callsign);
    let drawn = drawnTrails.get(points);
    if (!drawn || drawn.opacity !== opacity) {
      drawn = drawTrail(callsign, points, opacity);
      drawnTrails.set(points, drawn);
    }
    features.push(...drawn.features);
    if (drawn.path) paths.push(drawn.path);
  }
  return features.length === 0 ? null : { geojson: collection(...features), paths };
}

function drawTrail(callsign: string, points: readonly TrackPoint[], opacity: number | undefined): DrawnTrail {
  const properties = opacity === undefined ? { callsign } : { callsign, o: opacity };
  const segments = trackLines(points);
  const dots = { ...feature('MultiPoint', points.map(pointPlace), properties), id: `${callsign} dots` };
  if (segments.length === 0) return { opacity, features: [dots], path: null };
  const line = { ...feature('MultiLineString', segments, properties), id: `${callsign} line` };
  return { opacity, features: [line, dots], path: { callsign, segments } };
}

/** The stretches that a station can have gone from one report to the next. */
export function trackLines(points: readonly TrackPoint[]): readonly (readonly LngLat[])[] {
  return segmentTrack(points)
    .filter((segment) => segment.length > 1)
    .map((segment) => unwrapLongitudes(segment.map(pointPlace)));
}

export function pointPlace({ longitude, latitude }: TrackPoint): LngLat {
  return [longitude, latitude];
}

export interface TrailSource {
  /** The stations that the map shows at the moment of the call. */
  readonly shownStations: () => readonly Station[];
  /** Where the map looks at the moment of the call; null for everywhere. */
  readonly view: () => SettledView | null;
  readonly stationTracks: AppEngine['stationTracks'];
  readonly windowMs: number;
  readonly origin: TrackOrigin;
  readonly onTrails: (trails: StationTrails) => void;
}

export interface FollowedTrails {
  /** The map looks elsewhere. */
  look(): void;
  stop(): void;
}

/** Closer than this the map still has the trails of a whole region: who drove through a town is soon far from it. */
const REGION_ZOOM = 8;

/** Keeps the trails of the shown stations up. Of those out of sight it keeps what it has, and asks for nothing new. */
export function followTrails(source: TrailSource): FollowedTrails {
  const { shownStations, view, stationTracks, windowMs, origin, onTrails } = source;
  // Most stations never move. Who had no trail and still stands there has none now: nobody needs to look it up.
  const resting = new Map<string, Pick<Station, 'latitude' | 'longitude'>>();
  /** The last position in each trail, for those of the others that haven't reported one since. */
  const newest = new Map<string, Station['lastPositionAt']>();
  let trails = NO_TRAILS;
  let retry: ReturnType<typeof setTimeout> | null = null;
  let stopped = false;

  function isResting({ callsign, latitude, longitude }: Station): boolean {
    const stood = resting.get(callsign);
    return stood !== undefined && stood.latitude === latitude && stood.longitude === longitude;
  }

  /** Copies by another way may come later than the position, and count as well. */
  function isKnown({ callsign, lastPositionAt }: Station): boolean {
    return origin === 'all' && trails.has(callsign) && newest.get(callsign) === lastPositionAt;
  }

  /** A map that is open for weeks has shown all who ever came by. */
  function forgetGone(shown: ReadonlySet<string>) {
    for (const known of [resting, newest]) {
      for (const callsign of known.keys()) if (!shown.has(callsign)) known.delete(callsign);
    }
  }

  async function load() {
    const stations = shownStations();
    if (stations.length === 0) {
      retry ??= setTimeout(() => {
        retry = null;
        start();
      }, EMPTY_MAP_RETRY_MS);
      return;
    }
    forgetGone(new Set(stations.map(({ callsign }) => callsign)));
    const since = timeOfDay() - windowMs;
    const isNear = nearby(view());
    const asked = stations.filter((station) => !isResting(station) && !isKnown(station) && isNear(station));
    // A window takes and draws thousands of trails for half a second, and nobody could move the map meanwhile.
    let from = 0;
    do {
      await loadSome(asked.slice(from, from + ASKED_TOGETHER), stations, since);
      from += ASKED_TOGETHER;
    } while (from < asked.length && !stopped);
  }

  async function loadSome(asked: readonly Station[], stations: readonly Station[], since: number) {
    const callsigns = asked.map(({ callsign }) => callsign);
    const found = callsigns.length === 0 ? NO_TRAILS : await stationTracks(callsigns, since, origin);
    if (stopped) return;
    const isAsked = new Set(callsigns);
    const known = stations.flatMap(({ callsign }) => {
      const points = isAsked.has(callsign) ? [] : (trails.get(callsign) ?? []).filter(({ at }) => at >= since);
      return points.length > 1 ? [[callsign, points] as const] : [];
    });
    for (const station of asked) {
      newest.set(station.callsign, station.lastPositionAt);
      if (found.has(station.callsign)) resting.delete(station.callsign);
      else if (station.latitude !== null) resting.set(station.callsign, station);
    }
    trails = keepTrails(trails, new Map([...known, ...found]));
    onTrails(trails);
  }

  const start = () => detached('map.trails', load());
  start();
  const timer = setInterval(start, TRAIL_REFRESH_MS);
  return {
    look: start,
    stop() {
      stopped = true;
      clearInterval(timer);
      if (retry !== null) clearTimeout(retry);
    },
  };
}

/** In the view, or at most half of it beside it. */
function nearby(view: SettledView | null): (station: Station) => boolean {
  if (!view) return () => true;
  const { west, east, south, north } = viewBox({ ...view, zoom: Math.min(view.zoom - 1, REGION_ZOOM) });
  // The box ends at the date line, beyond which the map goes on.
  const [middle] = view.center;
  const reach = Math.max(middle - west, east - middle);
  return ({ latitude, longitude }) =>
    latitude !== null &&
    longitude !== null &&
    south <= latitude &&
    latitude <= north &&
    Math.abs(halfTurn(longitude - middle)) <= reach;
}

/** The very same trails for those who haven't moved, and the very same map when nobody has, so that nothing is drawn anew. */
function keepTrails(before: StationTrails, now: StationTrails): StationTrails {
  const kept = new Map(
    [...now].map(([callsign, points]) => {
      const known = before.get(callsign);
      return [callsign, known && isSameTrail(known, points) ? known : points] as const;
    }),
  );
  return kept.size === before.size && [...kept].every(([callsign, points]) => before.get(callsign) === points)
    ? before
    : kept;
}

function isSameTrail(a: readonly TrackPoint[], b: readonly TrackPoint[]): boolean {
  return a.length === b.length && a[0]?.at === b[0]?.at && a.at(-1)?.at === b.at(-1)?.at;
}
