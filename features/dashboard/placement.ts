import { isRecord } from '../../foundation/json';
import { isTileId, TILE_IDS, type TileId } from './tile-specs';

/** One tile of the dashboard: one or two columns wide, and two rows high where it is tall. */
export interface DashboardTile {
  readonly id: TileId;
  readonly size: 'small' | 'wide';
  readonly tall?: true;
}

export type TileShape = (typeof TILE_SHAPES)[number];
export const TILE_SHAPES = ['small', 'wide', 'tall', 'large'] as const;

export const DEFAULT_DASHBOARD: readonly DashboardTile[] = [
  { id: 'airMiles', size: 'small', tall: true },
  { id: 'heard', size: 'small', tall: true },
  { id: 'beacons', size: 'small' },
  { id: 'beaconDistance', size: 'small' },
  { id: 'reach', size: 'small' },
  { id: 'heardBy', size: 'small' },
  { id: 'stations', size: 'small' },
  { id: 'messages', size: 'small' },
];

/** The stored tiles, each once; null, which stands for the default ones, where no list was stored. */
export function normalizeDashboard(stored: unknown): readonly DashboardTile[] | null {
  if (!Array.isArray(stored)) return null;
  const tiles = new Map<TileId, DashboardTile>();
  for (const entry of stored) {
    if (!isRecord(entry) || !isTileId(entry.id) || tiles.has(entry.id)) continue;
    const size = entry.size === 'wide' ? 'wide' : 'small';
    tiles.set(entry.id, { id: entry.id, size, ...(entry.tall === true && { tall: true }) });
  }
  return [...tiles.values()];
}

export function dashboardTiles(stored: readonly DashboardTile[] | null): readonly DashboardTile[] {
  return stored ?? DEFAULT_DASHBOARD;
}

export function shapeOf({ size, tall }: DashboardTile): TileShape {
  if (size === 'wide') return tall ? 'large' : 'wide';
  return tall ? 'tall' : 'small';
}

/** Small tiles have no room for a chart. */
export function hasBars(tile: DashboardTile): boolean {
  return shapeOf(tile) !== 'small';
}

// Edits give the very same list where they change nothing.

export function moveTile(tiles: readonly DashboardTile[], index: number, step: number): readonly DashboardTile[] {
  return exchanged(tiles, index, index + step);
}

export function swapTiles(tiles: readonly DashboardTile[], id: TileId, other: TileId): readonly DashboardTile[] {
  return exchanged(tiles, indexOf(tiles, id), indexOf(tiles, other));
}

function indexOf(tiles: readonly DashboardTile[], id: TileId): number {
  return tiles.findIndex((tile) => tile.id === id);
}

function exchanged(tiles: readonly DashboardTile[], from: number, to: number): readonly DashboardTile[] {
  const [one, two] = [tiles[from], tiles[to]];
  return !one || !two || from === to ? tiles : tiles.with(from, two).with(to, one);
}

export function removeTile(tiles: readonly DashboardTile[], id: TileId): readonly DashboardTile[] {
  return tiles.filter((tile) => tile.id !== id);
}

export function addTile(tiles: readonly DashboardTile[], id: TileId): readonly DashboardTile[] {
  return tiles.some((tile) => tile.id === id) ? tiles : [...tiles, { id, size: 'small' }];
}

export function reshapeTile(tiles: readonly DashboardTile[], id: TileId, shape: TileShape): readonly DashboardTile[] {
  const size = shape === 'wide' || shape === 'large' ? 'wide' : 'small';
  const isTall = shape === 'tall' || shape === 'large';
  return tiles.map((tile) => (tile.id === id ? { id, size, ...(isTall && { tall: true }) } : tile));
}

export function missingTiles(tiles: readonly DashboardTile[]): readonly TileId[] {
  return TILE_IDS.filter((id) => !tiles.some((tile) => tile.id === id));
}

// The grid

/** A phone has two columns, and no window has fewer: a wide tile needs them. */
export const PHONE_COLUMNS = 2;

export function gridColumns(width: number, gap: number, minTileWidth = 220, mostColumns = 8): number {
  const columns = Math.floor((width + gap) / (minTileWidth + gap));
  return Math.min(mostColumns, Math.max(PHONE_COLUMNS, columns));
}

/** The cells that a tile covers, counted from zero. */
export interface TilePlacement {
  readonly id: TileId;
  readonly col: number;
  readonly row: number;
  readonly cols: number;
  readonly rows: number;
}

/** Tiles in reading order, none before the one in front of it, so that a hole may stay open. */
export function placeTiles(
  tiles: readonly DashboardTile[],
  mostColumns = PHONE_COLUMNS,
): { readonly placements: readonly TilePlacement[]; readonly rows: number } {
  // In a single column a wide tile would never find its place.
  const columns = Math.max(PHONE_COLUMNS, mostColumns);
  const taken = new Set<number>();
  let cursor = 0;
  const placements = tiles.map((tile): TilePlacement => {
    const [cols, rows] = [tile.size === 'wide' ? 2 : 1, tile.tall ? 2 : 1];
    const cellsFrom = (cell: number) =>
      Array.from({ length: cols * rows }, (_, n) => cell + (n % cols) + Math.floor(n / cols) * columns);
    const fits = (cell: number) => (cell % columns) + cols <= columns && !cellsFrom(cell).some((c) => taken.has(c));
    while (!fits(cursor)) cursor += 1;
    const first = cursor;
    for (const cell of cellsFrom(first)) taken.add(cell);
    cursor += cols;
    return { id: tile.id, col: first % columns, row: Math.floor(first / columns), cols, rows };
  });
  return { placements, rows: Math.max(0, ...placements.map(({ row, rows }) => row + rows)) };
}
