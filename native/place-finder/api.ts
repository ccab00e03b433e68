import type { RegionBounds } from '../map-regions/api';

/** What the platform says about a position. */
export interface PlaceAddress {
  readonly city: string | null;
  /** A district or county. */
  readonly subregion: string | null;
  /** A state or province. */
  readonly region: string | null;
  readonly country: string | null;
}

/** Null for a position that nothing is known about, as in the middle of an ocean. */
export type FindPlace = (latitude: number, longitude: number) => Promise<PlaceAddress | null>;

export interface Town {
  readonly latitude: number;
  readonly longitude: number;
  readonly address: PlaceAddress;
}

/** The likeliest towns whose name begins like this, in whatever language. */
export type FindTowns = (name: string) => Promise<readonly Town[]>;

/** Where most towns of a country are, by its code; null where nobody knows. */
export type FindCountry = (code: string) => Promise<RegionBounds | null>;

/**
 * Where maps read the names of towns, as vector tiles in the published schema of the basemap; null where there are none.
 * They leave out areas whose own map names them.
 */
export type TownTiles = (named: readonly RegionBounds[]) => string | null;
