import type { RegionBounds } from '../map-regions/api';

/** What the map's style calls them. */
export const TOWN_SOURCE = 'towns';

export interface TownTile {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** Areas whose own map names their towns. */
  readonly named: readonly RegionBounds[];
}

/** Nothing answers to these addresses: the page's map makes the tiles from the list of towns. */
export function townTilesAddress(named: readonly RegionBounds[]): string {
  return `towns://{z}/{x}/{y}/${JSON.stringify(named)}`;
}

export function townTileAt(address: string): TownTile {
  const [z, x, y, named] = address.slice('towns://'.length).split('/') as [string, string, string, string];
  return { z: Number(z), x: Number(x), y: Number(y), named: JSON.parse(named) };
}
