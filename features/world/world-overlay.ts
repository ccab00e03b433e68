/*
 * Merges what was heard here with a finished world layout, so that nobody stands on the map twice
 * and crowded places stay thin. Each station or object with a position is first compared with its
 * counterpart in the layout, and either the local symbol or the world's is given up. Those left in
 * crowded places then compete block by block, with each other and with the layout's own pick, and
 * losers become dots. The layout itself isn't changed: the result only lists what to hide, drop
 * and add.
 */
import type { MapSymbol } from '../../core';
import type { AprsObject, Station, WorldPoint } from '../../storage';
import {
  cellAt,
  cellKey,
  crowdedAt,
  dotOf,
  GROUP_CELL_PT,
  GROUP_MAX_ZOOM,
  ICON_EVERY_CELLS,
  isHazard,
  pickOrder,
  type WorldDot,
  type WorldLayout,
} from './world-layout';
import { worldObjectId } from './world-names';

/** How the world and what this station heard itself share one map. */
export interface WorldOverlay {
  /** Stations and objects heard here that aren't drawn, by callsign and name. */
  readonly hideLocal: ReadonlySet<string>;
  readonly hideObjects: ReadonlySet<string>;
  /** Symbols of the layout that aren't drawn, by id. */
  readonly dropIcons: ReadonlySet<string>;
  /** Drawn besides those of the layout. */
  readonly extraIcons: readonly WorldPoint[];
  readonly extraDots: readonly WorldDot[];
  /** Two overlays with the same key draw the same. */
  readonly key: string;
}

/** What was heard here and may lose its symbol, since it stands where it is crowded. */
interface Contender {
  readonly kind: 'station' | 'object';
  readonly name: string;
  readonly worldId: string;
  readonly latitude: number;
  readonly longitude: number;
  readonly symbol: string | null;
  readonly at: number;
}

/** `keep` names the stations and objects, and what they are in the world, that must keep their symbols. */
export function overlayLocal(
  layout: WorldLayout,
  stations: readonly Station[],
  objects: readonly AprsObject[],
  keep: ReadonlySet<string>,
  now: number,
): WorldOverlay {
  const hideLocal = new Set<string>();
  const hideObjects = new Set<string>();
  const dropIcons = new Set<string>();
  const extraIcons: WorldPoint[] = [];
  const extraDots: WorldDot[] = [];
  const blocks = new Map<number, Contender[]>();

  function contend(contender: Contender): void {
    const { name, latitude, longitude, symbol } = contender;
    if (layout.zoom >= GROUP_MAX_ZOOM || keep.has(name) || isHazard(symbol)) return;
    if (!crowdedAt(layout, latitude, longitude)) return;
    const cell = cellAt(latitude, longitude, layout.zoom, GROUP_CELL_PT);
    // Must number the blocks as `layout.picks` does, since the same key looks up the layout's pick
    // further down.
    const key = cellKey(Math.floor(cell.x / ICON_EVERY_CELLS), Math.floor(cell.y / ICON_EVERY_CELLS));
    const block = blocks.get(key);
    if (block) block.push(contender);
    else blocks.set(key, [contender]);
  }

  const placed = new Set<string>();
  for (const { callsign, latitude, longitude, symbol, lastHeardAt, lastPositionAt } of stations) {
    if (latitude === null || longitude === null) continue;
    // Noted before the world's position is weighed, so that the last loop doesn't add a second
    // symbol for a station handled here.
    if (keep.has(callsign)) placed.add(callsign);
    const inWorld = layout.byId.get(callsign);
    // Compares positions, not signs of life: with a position from 1000, last heard at 5000, a
    // world report from 3000 wins. On a tie the local one stays.
    if (inWorld && inWorld.reportedAt > (lastPositionAt ?? lastHeardAt)) {
      // The world knows better where it is.
      hideLocal.add(callsign);
      if (keep.has(callsign) && !layout.iconIds.has(callsign)) extraIcons.push(inWorld);
      continue;
    }
    if (layout.iconIds.has(callsign)) dropIcons.add(callsign);
    const place = { latitude, longitude, symbol: symbolText(symbol) };
    contend({ kind: 'station', name: callsign, worldId: callsign, ...place, at: lastHeardAt });
  }
  for (const { name, latitude, longitude, symbol } of objects) {
    if (latitude === null || longitude === null) continue;
    const worldId = worldObjectId(name);
    if (layout.iconIds.has(worldId)) dropIcons.add(worldId);
    // Objects count as heard just now, so one that loses its symbol becomes a dot of age 0.
    contend({ kind: 'object', name, worldId, latitude, longitude, symbol: symbolText(symbol), at: now });
  }

  for (const [key, contenders] of blocks) {
    const winner = firstInOrder(contenders);
    const pick = layout.picks.get(key);
    // A pick already in `dropIcons` is drawn from local data, so it needs no dot here.
    if (pick && pick.id !== winner.worldId && !dropIcons.has(pick.id)) {
      dropIcons.add(pick.id);
      extraDots.push(dotOf(pick, now - pick.reportedAt));
    }
    for (const contender of contenders) {
      if (contender === winner) continue;
      (contender.kind === 'object' ? hideObjects : hideLocal).add(contender.name);
      // The layout already draws a dot for a point it knows without a symbol. One whose symbol was
      // dropped above has none, and gets it here.
      const hasDot = layout.byId.has(contender.worldId) && !layout.iconIds.has(contender.worldId);
      if (!hasDot) extraDots.push(dotOf(contender, now - contender.at));
    }
  }

  for (const id of keep) {
    const point = placed.has(id) ? undefined : layout.byId.get(id);
    if (point && !layout.iconIds.has(id)) extraIcons.push(point);
  }
  // The sets are sorted, so the order in which they were filled doesn't change the key.
  const key = [
    ...[hideLocal, hideObjects, dropIcons].map((names) => [...names].sort().join(',')),
    extraIcons.map(({ id }) => id).join(','),
    extraDots.map(({ latitude, longitude, kind, age }) => `${latitude},${longitude},${kind},${age}`).join(';'),
  ].join('|');
  return { hideLocal, hideObjects, dropIcons, extraIcons, extraDots, key };
}

function symbolText(symbol: MapSymbol | null): string | null {
  return symbol && symbol.table + symbol.code;
}

/**
 * Needs at least one contender, which holds because a block is created with its first. On equal
 * order the earlier one wins, so stations go before objects.
 */
function firstInOrder([first, ...others]: readonly Contender[]): Contender {
  let [winner, lowest] = [first!, pickOrder(first!.worldId)];
  for (const contender of others) {
    const order = pickOrder(contender.worldId);
    if (order < lowest) [winner, lowest] = [contender, order];
  }
  return winner;
}
