import { fnv1a32 } from '../../foundation/fnv-hash';
import { nextTurn } from '../../foundation/next-turn';
import type { WorldPoint } from '../../storage';
import { mercatorY, TILE_SIZE } from '../map-drawing/fit-view';
import { PointGrid } from './point-grid';
import type { DotKind } from './world-answers';
import { type Crowd, type Density, thinOut } from './world-thinning';

/**
 * The world feed can put tens of thousands of stations on one map. Where they stand too close together for their symbols,
 * some of them keep theirs and each of the others leaves a dot.
 */

/** Ordinary points, in points of the screen: the cell that they are counted in, and the least distance of two picks. */
export const GROUP_CELL_PT = 16;
const ICON_CLEAR_PT = 28;
/** At most one pick in a block of so many cells across and down. */
export const ICON_EVERY_CELLS = 2;
/** The same for hazards, which may stand closer. */
const HAZARD_CELL_PT = 8;
const HAZARD_CLEAR_PT = 20;
const HAZARD_EVERY_CELLS = 3;
/** From so many on, a cell and its neighbours are too full for all of them. */
const CROWDED = 3;
const DOT_CELL_PT = 1;
/** From here on nothing is grouped. */
export const GROUP_MAX_ZOOM = 8;
const POINT_MAX_AGE_MS = 86_400_000;

type DotAge = 0 | 1 | 2;

/** Stands for points whose symbols aren't drawn. */
export interface WorldDot {
  readonly latitude: number;
  readonly longitude: number;
  readonly kind: DotKind;
  /** Up to half an hour old, up to three hours, or older. */
  readonly age: DotAge;
}

export interface WorldLayout {
  readonly zoom: number;
  /** Those that are drawn as symbols. */
  readonly icons: readonly WorldPoint[];
  readonly dots: readonly WorldDot[];
  /** Every point that was laid out. */
  readonly byId: Pick<ReadonlyMap<string, WorldPoint>, 'get' | 'has'>;
  readonly iconIds: Pick<ReadonlySet<string>, 'has'>;
  /** The keys of the cells that are too full, and the point that each block of them shows. */
  readonly crowded: ReadonlySet<number>;
  readonly picks: ReadonlyMap<number, WorldPoint>;
}

export interface LayoutOptions {
  /** Older reports are left out; null leaves out those of more than a day ago. */
  readonly maxAgeMs: number | null;
  /** The operator's call without an SSID: whoever has it always keeps the symbol. */
  readonly ownCall: string;
}

/** Lays out the points of several tiles, given tile by tile. It takes several turns, so that the map can move meanwhile. */
export async function worldLayout(
  tiles: readonly (readonly WorldPoint[])[],
  mapZoom: number,
  now: number,
  { maxAgeMs, ownCall }: LayoutOptions,
): Promise<WorldLayout> {
  const zoom = layoutZoom(mapZoom);
  const byId = await newestOfEach(tiles, oldestShown(now, maxAgeMs));
  if (zoom >= GROUP_MAX_ZOOM) {
    return { zoom, icons: [...byId.values()], dots: [], byId, iconIds: byId, crowded: new Set(), picks: new Map() };
  }

  await nextTurn();
  const icons: WorldPoint[] = [];
  const others: WorldPoint[] = [];
  for (const point of byId.values()) (isOwn(point, ownCall) ? icons : others).push(point);
  const crowd = crowdOf(others, zoom);
  await nextTurn();
  const [ordinaryOnes, hazardOnes]: [number[], number[]] = [[], []];
  for (const [number, { symbol }] of others.entries()) (isHazard(symbol) ? hazardOnes : ordinaryOnes).push(number);
  const ordinary = thinOut(crowd, ordinaryOnes, ORDINARY);
  const hazards = thinOut(crowd, hazardOnes, HAZARDS);
  await nextTurn();
  const dots = dotsFor(others, crowd, [...ordinary.hidden, ...hazards.hidden], now);
  await nextTurn();
  for (const { shown } of [ordinary, hazards]) for (const number of shown) icons.push(others[number]!);
  return {
    zoom,
    icons,
    dots,
    byId,
    iconIds: new Set(icons.map(({ id }) => id)),
    crowded: new Set(ordinary.crowded.map(({ column, row }) => cellKey(column, row))),
    picks: new Map(ordinary.picks.map(({ column, row, point }) => [cellKey(column, row), others[point]!])),
  };
}

/** Whether a place is too full for another symbol. */
export function crowdedAt({ zoom, crowded }: WorldLayout, latitude: number, longitude: number): boolean {
  if (crowded.size === 0) return false;
  const { x, y } = cellAt(latitude, longitude, zoom, GROUP_CELL_PT);
  return crowded.has(cellKey(x, y));
}

/** Between two half steps of the zoom, everything stays where it is. */
export function layoutZoom(mapZoom: number): number {
  return Math.floor(2 * mapZoom) / 2;
}

export function oldestShown(now: number, maxAgeMs: number | null): number {
  return now - Math.min(maxAgeMs ?? POINT_MAX_AGE_MS, POINT_MAX_AGE_MS);
}

export function isOwn({ id, object }: WorldPoint, ownCall: string): boolean {
  return (
    !object && ownCall !== '' && id.startsWith(ownCall) && (id.length === ownCall.length || id[ownCall.length] === '-')
  );
}

/** Decides who keeps the symbol: the same on every device and with every refresh. */
export function pickOrder(id: string): number {
  return fnv1a32(id);
}

// ---- Cells of the screen.

interface Cell {
  readonly x: number;
  readonly y: number;
}

export function cellAt(latitude: number, longitude: number, zoom: number, cellPt: number): Cell {
  const cells = (TILE_SIZE * 2 ** zoom) / cellPt;
  return { x: Math.floor(((longitude + 180) / 360) * cells), y: Math.floor(mercatorY(latitude) * cells) };
}

/** More cells than there are in a column. */
const COLUMN = 1_048_576;

export function cellKey(x: number, y: number): number {
  return x * COLUMN + y;
}

// ---- What a symbol is.

/** On the primary table that is a fire; on the other one storms, lightning, hail, floods, smoke and earthquakes. */
const HAZARDS_ON_PRIMARY: ReadonlySet<string> = new Set(':');
const HAZARDS_ON_ALTERNATE: ReadonlySet<string> = new Set('tf[@TJ:wEQ');

export function isHazard(symbol: string | null): boolean {
  if (symbol === null || symbol.length < 2) return false;
  return (symbol[0] === '/' ? HAZARDS_ON_PRIMARY : HAZARDS_ON_ALTERNATE).has(symbol[1]!);
}

/** Vehicles, vessels, aircraft, people and animals. */
const MOVING = "><'^ObjkpsuvgeRUXYafPC=[";
/** By the number of the symbol's character: it is asked for every dot. */
const KINDS: readonly DotKind[] = Array.from({ length: 128 }, (_, number) => {
  const code = String.fromCharCode(number);
  if (MOVING.includes(code)) return 1;
  return code === '_' ? 2 : code === '#' || code === '&' ? 3 : 0;
});

export function dotKind(symbol: string | null): DotKind {
  return symbol?.length === 2 ? (KINDS[symbol.charCodeAt(1)] ?? 0) : 0;
}

const RECENT_MS = 1_800_000;
const FADING_MS = 10_800_000;

export function dotOf(
  { latitude, longitude, symbol }: Pick<WorldPoint, 'latitude' | 'longitude' | 'symbol'>,
  ageMs: number,
): WorldDot {
  return { latitude, longitude, kind: dotKind(symbol), age: ageMs <= RECENT_MS ? 0 : ageMs <= FADING_MS ? 1 : 2 };
}

// ---- How the symbols are thinned out.

const POINTS_PER_TURN = 20_000;

/** The same station may stand in several tiles. */
async function newestOfEach(
  tiles: readonly (readonly WorldPoint[])[],
  oldest: number,
): Promise<ReadonlyMap<string, WorldPoint>> {
  const newest = new Map<string, WorldPoint>();
  let count = 0;
  for (const points of tiles) {
    for (const point of points) {
      if (++count % POINTS_PER_TURN === 0) await nextTurn();
      if (point.reportedAt < oldest) continue;
      const known = newest.get(point.id);
      if (!known || point.reportedAt > known.reportedAt) newest.set(point.id, point);
    }
  }
  return newest;
}

const ORDINARY: Density = {
  cellPt: GROUP_CELL_PT,
  crowded: CROWDED,
  blockCells: ICON_EVERY_CELLS,
  clearPt: ICON_CLEAR_PT,
};
const HAZARDS: Density = {
  cellPt: HAZARD_CELL_PT,
  crowded: CROWDED,
  blockCells: HAZARD_EVERY_CELLS,
  clearPt: HAZARD_CLEAR_PT,
};

function crowdOf(points: readonly WorldPoint[], zoom: number): Crowd {
  const worldPt = TILE_SIZE * 2 ** zoom;
  const [x, y] = [new Float64Array(points.length), new Float64Array(points.length)];
  const order = new Uint32Array(points.length);
  points.forEach(({ id, latitude, longitude }, index) => {
    x[index] = ((longitude + 180) / 360) * worldPt;
    y[index] = mercatorY(latitude) * worldPt;
    order[index] = pickOrder(id);
  });
  return { x, y, order };
}

/** One for each point of the screen, as young as the youngest that it stands for. */
function dotsFor(
  points: readonly WorldPoint[],
  crowd: Crowd,
  hidden: readonly number[],
  now: number,
): readonly WorldDot[] {
  const { size, starts, places } = new PointGrid(crowd, hidden, DOT_CELL_PT);
  const dots: WorldDot[] = [];
  for (let cell = 0; cell < size; cell++) {
    let newest = 0;
    for (let index = starts[cell]!; index < starts[cell + 1]!; index++) {
      newest = Math.max(newest, points[places[index]!]!.reportedAt);
    }
    dots.push(dotOf(points[places[starts[cell]!]!]!, now - newest));
  }
  return dots;
}
