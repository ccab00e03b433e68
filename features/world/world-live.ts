import type { WorldPoint, WorldTile } from '../../storage';
import type { DotKind, WorldPulseCell } from './world-answers';
import {
  crowdedAt,
  dotKind,
  dotOf,
  GROUP_MAX_ZOOM,
  isOwn,
  type LayoutOptions,
  oldestShown,
  type WorldDot,
  type WorldLayout,
} from './world-layout';

/**
 * Between two refreshes the world on the map moves by itself: what has happened since the last answer is played again, as
 * it happened, a little later.
 */

export const LIVE_POLL_MS = 30_000;
export const PULSE_POLL_MS = 60_000;
/** How late the pulse is played. */
const PULSE_DELAY_MS = 60_000;
export const PLAY_TICK_MS = 2000;
export const RING_MS = 2500;
export const RINGS_PER_SECOND = 15;
/** What the tiles don't know yet is kept beside them, up to so many points. */
export const LIVE_MAX = 20_000;
/** While changes come in, a tile holds longer. */
export const LIVE_POINTS_STALE_MS = 480_000;
/** The server's clock and ours may differ, and its answers take their time. */
export const TILE_SLACK_MS = 60_000;

/** A ring around a place where something was heard. */
export interface WorldRing {
  /** What was reported: the same report has the same key. */
  readonly key: string;
  readonly latitude: number;
  readonly longitude: number;
  readonly kind: DotKind;
  /** When it begins to grow. */
  readonly at: number;
}

export interface WorldPlayItem {
  readonly at: number;
  /** What moved; null for a pulse, which only tells that there was something. */
  readonly point: WorldPoint | null;
  readonly ring: WorldRing;
}

/** From when on to ask for changes; null without any tile. */
export function sinceForTiles(tiles: readonly WorldTile[]): number | null {
  if (tiles.length === 0) return null;
  return Math.min(...tiles.map(({ fetchedAt }) => fetchedAt)) - TILE_SLACK_MS;
}

/** Spreads reports over a span in the rhythm in which they were made. */
export function playChanges(points: readonly WorldPoint[], start: number, span: number): readonly WorldPlayItem[] {
  let [first, last] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { reportedAt } of points) {
    first = Math.min(first, reportedAt);
    last = Math.max(last, reportedAt);
  }
  const playable = Math.max(0, span - PLAY_TICK_MS) / Math.max(1, last - first);
  return points
    .map((point): WorldPlayItem => {
      const { id, latitude, longitude, reportedAt, symbol } = point;
      const at = Math.round(start + (reportedAt - first) * playable);
      return { at, point, ring: { key: `${id}@${reportedAt}`, latitude, longitude, kind: dotKind(symbol), at } };
    })
    .sort((a, b) => a.at - b.at);
}

/** What was heard within the last minute, each once. `seen` remembers it for the next answer. */
export function playPulse(
  cells: readonly WorldPulseCell[],
  t: number,
  now: number,
  seen: Set<string>,
): readonly WorldPlayItem[] {
  const items: WorldPlayItem[] = [];
  for (const { latitude, longitude, ageMs, kind } of cells) {
    const at = now - ageMs + PULSE_DELAY_MS;
    if (at < now) continue;
    const key = `${latitude},${longitude}@${Math.round((t - ageMs) / 1000)}`;
    if (seen.has(key)) continue;
    seen.add(key);
    items.push({ at, point: null, ring: { key, latitude, longitude, kind, at } });
  }
  return items.sort((a, b) => a.at - b.at);
}

/** At most so many, chosen by chance and in the order of their time. */
export function sampleRings(
  rings: readonly WorldRing[],
  most: number,
  random: () => number = Math.random,
): readonly WorldRing[] {
  const shuffled = [...rings];
  if (rings.length <= most) return shuffled;
  for (let index = shuffled.length - 1; index > 0; index--) {
    const other = Math.floor(random() * (index + 1));
    [shuffled[index], shuffled[other]] = [shuffled[other]!, shuffled[index]!];
  }
  return shuffled.slice(0, most).sort((a, b) => a.at - b.at);
}

export interface WorldLiveResult {
  readonly layout: WorldLayout;
  readonly extraDots: readonly WorldDot[];
  /** The ids of live points that the tiles have caught up with. */
  readonly superseded: readonly string[];
}

/** Moves and adds points in a finished layout, and takes away those that are gone. */
export function applyLive(
  layout: WorldLayout,
  live: ReadonlyMap<string, WorldPoint>,
  gone: ReadonlySet<string>,
  now: number,
  { maxAgeMs, ownCall }: LayoutOptions,
): WorldLiveResult {
  if (live.size === 0 && gone.size === 0) return { layout, extraDots: [], superseded: [] };
  const oldest = oldestShown(now, maxAgeMs);
  const changed = new Map<string, WorldPoint>();
  const moved = new Map<string, WorldPoint>();
  const newIcons = new Map<string, WorldPoint>();
  const extraDots: WorldDot[] = [];
  const superseded: string[] = [];
  for (const point of live.values()) {
    const { id, latitude, longitude, reportedAt } = point;
    const known = layout.byId.get(id);
    if (known && known.reportedAt >= reportedAt) {
      superseded.push(id);
      continue;
    }
    if (reportedAt < oldest) continue;
    changed.set(id, point);
    if (layout.iconIds.has(id)) moved.set(id, point);
    else if (known) continue;
    else if (layout.zoom >= GROUP_MAX_ZOOM || isOwn(point, ownCall) || !crowdedAt(layout, latitude, longitude)) {
      newIcons.set(id, point);
    } else extraDots.push(dotOf(point, now - reportedAt));
  }

  const icons = gone.size === 0 ? layout.icons : layout.icons.filter(({ id }) => !gone.has(id));
  return {
    layout: {
      ...layout,
      icons: [...icons.map((icon) => moved.get(icon.id) ?? icon), ...newIcons.values()],
      // Tens of thousands stay as they are, and this is done every two seconds.
      byId: {
        get: (id) => (gone.has(id) ? undefined : (changed.get(id) ?? layout.byId.get(id))),
        has: (id) => !gone.has(id) && (changed.has(id) || layout.byId.has(id)),
      },
      iconIds: { has: (id) => !gone.has(id) && (newIcons.has(id) || layout.iconIds.has(id)) },
    },
    extraDots,
    superseded,
  };
}
