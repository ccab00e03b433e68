import { startTransition, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { timeOfDay } from '../../foundation/time/timing';
import { useSnapshot } from '../../seam/use-snapshot';
import type { AprsObject, Station, WorldTile, WorldTileAddress } from '../../storage';
import { useAppActive, useSystemReducesMotion } from '../../ui';
import type { SettledView } from '../map-drawing/map-camera';
import type { WorldMapData } from './world-features';
import type { WorldFeed } from './world-feed';
import { layoutZoom, type WorldLayout, worldLayout } from './world-layout';
import { applyLive, type WorldRing } from './world-live';
import { overlayLocal, type WorldOverlay } from './world-overlay';
import { WorldPlay } from './world-play';
import { useWorld } from './world-provider';
import { tileId, tilesForView, WORLD_CLOSE_TILE_ZOOM } from './world-tiles';

export interface WorldLayerOptions {
  readonly on: boolean;
  /** What moves may move by itself. */
  readonly live?: boolean;
  readonly rings?: boolean;
  /** Whether the map is in front. */
  readonly focused: boolean;
  /** Null until the map has come to rest for the first time. */
  readonly view: SettledView | null;
  /** What the map shows of what was heard here. */
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
  readonly maxAgeMs: number | null;
  /** Callsigns, names of objects and ids that must keep their symbols. */
  readonly keep?: ReadonlySet<string>;
  readonly ownCall?: string;
}

export interface WorldLayer {
  readonly data: WorldMapData | null;
  /** What was heard here and is not to be drawn, since the world has it. */
  readonly hideLocal: ReadonlySet<string>;
  readonly hideObjects: ReadonlySet<string>;
  /** From when the oldest tile is that shows, while the server doesn't answer. */
  readonly asOf: number | null;
  readonly rings: readonly WorldRing[];
}

const NOBODY: ReadonlySet<string> = new Set();
const NOTHING: Omit<WorldLayer, 'rings'> = { data: null, hideLocal: NOBODY, hideObjects: NOBODY, asOf: null };

/** The world as the map shows it beside what was heard here. */
export function useWorldLayer(options: WorldLayerOptions): WorldLayer {
  const {
    live = false,
    rings: wantsRings = true,
    view,
    stations,
    objects,
    maxAgeMs,
    keep = NOBODY,
    ownCall = '',
  } = options;
  const world = useWorld();
  const isOn = world.enabled && options.on;
  const isActive = useAppActive();
  const isVisible = isOn && options.focused && isActive;
  const isLive = isOn && live;

  const wanted = useWantedTiles(view);
  const isRefreshed = useRefreshedTiles(world, wanted, { isVisible, isLive }) === wanted;
  const tiles = useShownTiles(world, wanted, { isOn, isVisible, isRefreshed });
  const play = useWorldPlay({ world, wanted, tiles, view, isVisible, isLive, isRefreshed, wantsRings });

  const laidOut = useLaidOut(tiles, layoutZoom(view?.zoom ?? 0), maxAgeMs, ownCall);
  // Thousands of symbols are placed anew: the map goes on moving meanwhile.
  const { rings, version } = useDeferredValue(useSnapshot(play.state));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for what has moved
  const moved = useMemo(
    () =>
      laidOut &&
      applyLive(laidOut.layout, play.live, play.goneFrom(laidOut.layout), timeOfDay(), { maxAgeMs, ownCall }),
    [laidOut, play, version, maxAgeMs, ownCall],
  );
  useEffect(() => play.forget(moved?.superseded ?? []), [play, moved]);
  const overlay = useOverlay(moved?.layout ?? null, stations, objects, keep);

  const dimmed = world.online === false;
  const drawn = useMemo(() => {
    if (!laidOut || !moved || !overlay) return NOTHING;
    const { tiles } = laidOut;
    const { icons, dots } = moved.layout;
    const { dropIcons, extraIcons, extraDots, hideLocal, hideObjects } = overlay;
    const data = {
      points: [...icons.filter(({ id }) => !dropIcons.has(id)), ...extraIcons],
      dots,
      moreDots: [...extraDots, ...moved.extraDots],
      clusters: tiles.flatMap((tile) => tile.clusters),
      dimmed,
    };
    const asOf = dimmed ? Math.min(...tiles.map(({ fetchedAt }) => fetchedAt)) : null;
    return { data, hideLocal, hideObjects, asOf };
  }, [laidOut, moved, overlay, dimmed]);
  return { ...drawn, rings };
}

/** The same list for as long as a view needs the same tiles. */
function useWantedTiles(view: SettledView | null): readonly WorldTileAddress[] {
  const last = useRef<readonly WorldTileAddress[]>([]);
  return useMemo(() => {
    const wanted = view ? tilesForView(view) : [];
    if (wanted.map(tileId).join() !== last.current.map(tileId).join()) last.current = wanted;
    return last.current;
  }, [view]);
}

/** The map may go on moving for a moment. */
const SETTLED_MS = 350;
const REFRESH_MS = 60_000;

/** Has the tiles fetched. Answers those of which that has been done for the first time. */
function useRefreshedTiles(
  { refreshTiles }: WorldFeed,
  wanted: readonly WorldTileAddress[],
  { isVisible, isLive }: { readonly isVisible: boolean; readonly isLive: boolean },
): readonly WorldTileAddress[] | null {
  const [refreshed, setRefreshed] = useState<readonly WorldTileAddress[] | null>(null);
  useEffect(() => {
    if (!isVisible || wanted.length === 0) return;
    let isWanted = true;
    const done = () => {
      if (isWanted) setRefreshed(wanted);
    };
    const first = setTimeout(() => void refreshTiles(wanted, { log: true, live: isLive }).then(done, done), SETTLED_MS);
    const again = setInterval(() => void refreshTiles(wanted, { live: isLive }).catch(() => {}), REFRESH_MS);
    return () => {
      isWanted = false;
      clearTimeout(first);
      clearInterval(again);
    };
  }, [refreshTiles, wanted, isVisible, isLive]);
  return refreshed;
}

const MOST_TILES = 48;
const NO_TILES: readonly WorldTile[] = [];

/** The best there is of the tiles. Until those of a new view are there, the old ones stay beside them. */
function useShownTiles(
  { standIns, version }: WorldFeed,
  wanted: readonly WorldTileAddress[],
  {
    isOn,
    isVisible,
    isRefreshed,
  }: { readonly isOn: boolean; readonly isVisible: boolean; readonly isRefreshed: boolean },
): readonly WorldTile[] {
  const [shown, setShown] = useState(NO_TILES);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version has other tiles
  useEffect(() => {
    if (!isOn || wanted.length === 0) {
      setShown(NO_TILES);
      return;
    }
    let isWanted = true;
    const take = (found: readonly WorldTile[]) => {
      if (!isWanted) return;
      const isComplete = found.length >= wanted.length || isRefreshed || !isVisible;
      startTransition(() =>
        setShown((before) => {
          const next = isComplete ? found : withOthers(found, before);
          return isSame(before, next) ? before : next;
        }),
      );
    };
    standIns(wanted).then(take, () => {});
    return () => {
      isWanted = false;
    };
  }, [standIns, version, wanted, isOn, isVisible, isRefreshed]);
  return shown;
}

function withOthers(tiles: readonly WorldTile[], before: readonly WorldTile[]): readonly WorldTile[] {
  const known = new Set(tiles.map(tileId));
  const others = before.filter((tile) => !known.has(tileId(tile)));
  return [...tiles, ...others.slice(0, Math.max(0, MOST_TILES - tiles.length))];
}

function isSame(one: readonly WorldTile[], other: readonly WorldTile[]): boolean {
  return (
    one.length === other.length &&
    one.every((tile, index) => {
      const { points, clusters, ...address } = other[index]!;
      return tileId(tile) === tileId(address) && tile.points === points && tile.clusters === clusters;
    })
  );
}

interface LaidOut {
  readonly tiles: readonly WorldTile[];
  readonly layout: WorldLayout;
}

/** The last layout stays until the next one is ready. */
function useLaidOut(
  tiles: readonly WorldTile[],
  zoom: number,
  maxAgeMs: number | null,
  ownCall: string,
): LaidOut | null {
  const [laidOut, setLaidOut] = useState<LaidOut | null>(null);
  useEffect(() => {
    if (tiles.length === 0) {
      setLaidOut(null);
      return;
    }
    let isWanted = true;
    async function layOut() {
      const points = tiles.map((tile) => tile.points);
      const layout = await worldLayout(points, zoom, timeOfDay(), { maxAgeMs, ownCall });
      if (isWanted) startTransition(() => setLaidOut({ tiles, layout }));
    }
    detached('world.layout', layOut());
    return () => {
      isWanted = false;
    };
  }, [tiles, zoom, maxAgeMs, ownCall]);
  return laidOut;
}

interface PlayOptions {
  readonly world: WorldFeed;
  readonly wanted: readonly WorldTileAddress[];
  readonly tiles: readonly WorldTile[];
  readonly view: SettledView | null;
  readonly isVisible: boolean;
  readonly isLive: boolean;
  readonly isRefreshed: boolean;
  readonly wantsRings: boolean;
}

/** Closed in, what moves is played; further out, only where something was heard. */
function useWorldPlay(options: PlayOptions): WorldPlay {
  const { world, wanted, tiles, view, isVisible, isLive, isRefreshed, wantsRings } = options;
  const [play] = useState(() => new WorldPlay());
  const { changes, refreshTiles, pulse } = world;
  const isStill = useSystemReducesMotion();
  const hasRings = isLive && isVisible && !isStill && wantsRings;
  const isClose = wanted[0]?.z === WORLD_CLOSE_TILE_ZOOM;
  const newestTiles = useRef(tiles);
  useEffect(() => {
    newestTiles.current = tiles;
  });

  useEffect(() => {
    if (isLive) play.setStage({ isVisible, ringsIn: hasRings ? view : null });
  }, [play, isLive, isVisible, hasRings, view]);
  useEffect(() => {
    if (!isLive) return;
    noteApp('map', 'world live: on, what moved every 30 s closed in, rings further out');
    return () => {
      noteApp('map', 'world live: off');
      play.clear();
    };
  }, [play, isLive]);
  useEffect(() => {
    if (!isLive || !isVisible || !isClose || !isRefreshed) return;
    return play.followChanges({ changes, refreshTiles }, wanted, () => newestTiles.current);
  }, [play, changes, refreshTiles, wanted, isLive, isVisible, isClose, isRefreshed]);
  useEffect(() => {
    if (hasRings && !isClose) return play.followPulse({ pulse });
  }, [play, pulse, hasRings, isClose]);
  return play;
}

/** Looks at what was heard here anew whenever that changes. An overlay that draws the same stays the same object. */
function useOverlay(
  layout: WorldLayout | null,
  stations: readonly Station[],
  objects: readonly AprsObject[],
  keep: ReadonlySet<string>,
): WorldOverlay | null {
  const last = useRef<{ readonly layout: WorldLayout; readonly overlay: WorldOverlay } | null>(null);
  return useMemo(() => {
    if (!layout) return null;
    const overlay = overlayLocal(layout, stations, objects, keep, timeOfDay());
    if (last.current?.layout !== layout || last.current.overlay.key !== overlay.key) last.current = { layout, overlay };
    return last.current.overlay;
  }, [layout, stations, objects, keep]);
}
