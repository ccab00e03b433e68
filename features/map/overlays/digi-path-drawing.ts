/*
 * Turns routes and newly arrived packets into animated map features, and supplies the layers that
 * style them. The selected station's routes are swept over in an endless cycle, while a new
 * packet's way is run once, held and faded out. Both kinds are state of one drawing object, whose
 * frame method computes the features for a given moment and says how soon the next frame is due. A
 * first look at the packets only records them, so ways start from the second look on. Features
 * carry a kind and an alpha, which the layers filter on and multiply into their opacity.
 */
import { timeOfDay } from '../../../foundation/time/timing';
import type { Feature, StyleLayer } from '../../../native/map-view/api';
import type { Station, StoredPacket } from '../../../storage';
import type { Theme } from '../../../ui/theme';
import { feature } from '../../map-drawing/geojson';
import { type LngLat, metresPerPoint } from '../../map-drawing/map-geometry';
import { lngLatOf } from '../shown-stations';
import {
  arrivalsWithCopies,
  buildDigiPaths,
  type DigiPath,
  type PlaceOf,
  partialPath,
  routeLengthMetres,
} from './digi-path';
import { FRAME_MS, type Frame, MovingDrawing } from './moving-drawing';
import { NEWS_MS } from './packet-pulses';

const CYCLE_MS = 3200;
/**
 * Must stay below the cycle, as the rest of it, here 1600 ms, is the pause in which the finished
 * routes stand still.
 */
const LONGEST_SWEEP_MS = 1600;
const SHORTEST_SWEEP_MS = 500;

/**
 * Ways shorter than this on the screen are not run for new packets.
 */
const SHORTEST_ROUTE_PT = 60;
/**
 * A way of 350 points takes 1000 ms. The limits below apply to ways under 175 points and over 910.
 */
const POINTS_PER_MS = 0.35;
const QUICKEST_MS = 500;
const SLOWEST_MS = 2600;
const HOLD_MS = 900;
const FADE_MS = 600;
const MOST_LIVE_PATHS = 6;

type Route = Pick<DigiPath, 'points' | 'receiver'>;

interface LivePath extends Route {
  /**
   * On the clock of timeOfDay, like the moment that a frame is given.
   */
  readonly startedAt: number;
  /**
   * Only the run along the way; holding and fading come on top.
   */
  readonly durationMs: number;
}

interface PacketSource {
  readonly packets: readonly StoredPacket[];
  /** Only packets of stations that are on the map are drawn. */
  readonly stations: ReadonlySet<string>;
  readonly stationIndex: ReadonlyMap<string, Station>;
  /** The selected station, whose ways are drawn already. */
  readonly muted: string | null;
  readonly self: string | null;
  readonly zoom: number;
  /** Of a way that can be seen, one of the points. */
  readonly isInView: (at: LngLat) => boolean;
}

/** The ways of packets: those of the selected station time and again, and each new packet's once. */
export class DigiPathDrawing {
  /**
   * The arrow puts off reading the fields below, which are initialised after this one.
   */
  readonly drawing = new MovingDrawing((now) => this.frame(now));
  private routes: readonly Route[] = [];
  private sweepingSince = 0;
  /** Whether each packet had been repeated when it was last looked at; null before the first look. */
  private known: ReadonlyMap<number, boolean> | null = null;
  private live: readonly LivePath[] = [];

  /** Without routes there is nothing to sweep over. */
  sweep(routes: readonly Route[]): void {
    // Going from some routes to none still has to draw, or the old ones would stay on the map.
    if (routes.length === 0 && this.routes.length === 0) return;
    // The cycle starts anew only when there was nothing to sweep, so routes that are merely
    // updated go on at the same phase.
    if (this.routes.length === 0) this.sweepingSince = timeOfDay();
    this.routes = routes;
    this.drawing.draw();
  }

  /** Draws the ways of packets that are new since the last look. The first look only learns what there is. */
  look(source: PacketSource): void {
    const now = timeOfDay();
    // Built from scratch at each look, so packets that have left the list are forgotten.
    const known = new Map<number, boolean>();
    const started: LivePath[] = [];
    for (const packet of source.packets) {
      // One whose station comes to the map a moment later is news then.
      if (!source.stations.has(packet.source)) continue;
      // Noted before the muted station is skipped, so that its old packets are not taken for new
      // ones once another station is selected.
      known.set(packet.id, packet.digipeated);
      if (!this.known || packet.source === source.muted) continue;
      const before = this.known.get(packet.id);
      // An unseen packet is news only if it was received within NEWS_MS; one seen before, only
      // when it has been repeated since the last look.
      const isNews = before === undefined ? now - packet.receivedAt <= NEWS_MS : !before && packet.digipeated;
      const path = isNews && livePath(packet, source, now);
      // Put in front, so the packets that come first in the list end up last, where the limit on
      // live paths keeps them.
      if (path) started.unshift(path);
    }
    this.known = known;
    if (started.length === 0) return;
    // With four paths running and five started, the three at the front are dropped.
    this.live = [...this.live, ...started].slice(-MOST_LIVE_PATHS);
    this.drawing.draw();
  }

  /** Forgets the packets, not the selected station. */
  stopLooking(): void {
    // The next look is a first one again and starts nothing.
    this.known = null;
    if (this.live.length === 0) return;
    this.live = [];
    this.drawing.draw();
  }

  private frame(now: number): Frame {
    // A path with a run of 1000 ms is gone after 2500 ms.
    this.live = this.live.filter(({ startedAt, durationMs }) => now - startedAt < durationMs + HOLD_MS + FADE_MS);
    const phase = (now - this.sweepingSince) % CYCLE_MS;
    const features = [...sweepFeatures(this.routes, phase), ...this.live.flatMap((path) => liveFeatures(path, now))];
    if (this.live.length > 0) return { features, againMs: FRAME_MS };
    if (this.routes.length === 0) return { features, againMs: null };
    // Every sweep has ended by LONGEST_SWEEP_MS, so the next frame can wait for the new cycle: at
    // phase 2000 that is 1200 ms.
    return { features, againMs: phase < LONGEST_SWEEP_MS ? FRAME_MS : CYCLE_MS - phase };
  }
}

/** All set out together, and the longest arrives last. */
function sweepFeatures(routes: readonly Route[], phase: number): readonly Feature[] {
  const lengths = routes.map(({ points }) => routeLengthMetres(points));
  const longest = Math.max(...lengths);
  return routes.flatMap((route, index) => {
    // Routes without any length would otherwise divide 0 by 0.
    const share = longest > 0 ? lengths[index]! / longest : 1;
    // Beside a route of 100 km, one of 50 km takes 800 ms; one of 10 km would take 160 ms and is
    // raised to 500.
    const sweepMs = Math.max(LONGEST_SWEEP_MS * share, SHORTEST_SWEEP_MS);
    return routeFeatures(route, Math.min(phase / sweepMs, 1), 1);
  });
}

function livePath(
  packet: StoredPacket,
  { stationIndex, self, zoom, isInView }: PacketSource,
  now: number,
): LivePath | null {
  const placeOf: PlaceOf = (callsign) => {
    const station = stationIndex.get(callsign);
    return station ? lngLatOf(station) : null;
  };
  const origin = placeOf(packet.source);
  if (!origin) return null;
  const [path] = buildDigiPaths(origin, arrivalsWithCopies([packet], NO_COPIES, self), placeOf, 1);
  // Also covers a packet that yields no path at all. The points are tested, not the lines between
  // them.
  if (!path?.points.some(isInView)) return null;
  // Metres become points on the screen at the sender's latitude, so the same way runs longer when
  // zoomed in.
  const length = routeLengthMetres(path.points) / metresPerPoint(zoom, origin[1]);
  if (length < SHORTEST_ROUTE_PT) return null;
  const durationMs = Math.min(Math.max(length / POINTS_PER_MS, QUICKEST_MS), SLOWEST_MS);
  return { points: path.points, receiver: path.receiver, startedAt: now, durationMs };
}

const NO_COPIES = new Map<number, never>();

function liveFeatures(path: LivePath, now: number): readonly Feature[] {
  const age = now - path.startedAt;
  // Negative until the hold is over. 300 ms after that, alpha is 0.5.
  const fading = age - path.durationMs - HOLD_MS;
  return routeFeatures(path, Math.min(age / path.durationMs, 1), fading > 0 ? 1 - fading / FADE_MS : 1);
}

/** A route of which a packet has gone a part. */
function routeFeatures({ points, receiver }: Route, progress: number, alpha: number): readonly Feature[] {
  // Fast at first and slowing towards the end: at half the time, three quarters of the way are
  // done.
  const swept = partialPath(points, 1 - (1 - progress) ** 2);
  const point = (kind: string, at: LngLat) => feature('Point', at, { kind, alpha });
  return [
    feature('LineString', points, { kind: 'base', alpha }),
    ...points.slice(1).map((hop) => point('hop', hop)),
    ...(receiver === null ? [] : [point('receiver', points.at(-1)!)]),
    feature('LineString', swept, { kind: 'sweep', alpha }),
    ...(progress < 1 ? [point('head', swept.at(-1)!)] : []),
  ];
}

export function digiPathLayers({ colors, stateColors }: Pick<Theme, 'colors' | 'stateColors'>): readonly StyleLayer[] {
  const color = stateColors.repeated;
  // The alpha of each feature scales the layer's own opacity, so a path fades without any change
  // to the layers.
  const faded = (opacity: number) => ['*', opacity, ['get', 'alpha']];
  const layer = (id: string, kind: string, type: 'line' | 'circle') =>
    ({ id: `digi-paths-${id}`, type, source: 'digi-paths', filter: ['==', ['get', 'kind'], kind] }) as const;
  const round = { 'line-cap': 'round', 'line-join': 'round' } as const;
  // The fill is transparent, so what lies beneath stays visible. A receiver is also the last hop
  // and gets both rings.
  const ring = (radius: number) => ({
    'circle-radius': radius,
    'circle-color': 'rgba(0,0,0,0)',
    'circle-stroke-width': 2,
    'circle-stroke-color': color,
    'circle-stroke-opacity': faded(0.9),
  });
  // Later layers are drawn over earlier ones: the sweep covers the dashed base, and the head lies
  // on top.
  return [
    {
      ...layer('base', 'base', 'line'),
      layout: round,
      paint: { 'line-color': color, 'line-width': 2.5, 'line-opacity': faded(0.45), 'line-dasharray': [0.5, 2] },
    },
    {
      ...layer('sweep', 'sweep', 'line'),
      layout: round,
      paint: { 'line-color': color, 'line-width': 4, 'line-opacity': faded(0.9) },
    },
    { ...layer('hops', 'hop', 'circle'), paint: ring(10) },
    { ...layer('receivers', 'receiver', 'circle'), paint: ring(15) },
    {
      ...layer('head', 'head', 'circle'),
      paint: {
        'circle-radius': 5,
        'circle-color': color,
        'circle-opacity': faded(1),
        'circle-stroke-width': 2,
        'circle-stroke-color': colors.mapHalo,
        'circle-stroke-opacity': faded(1),
      },
    },
  ];
}
