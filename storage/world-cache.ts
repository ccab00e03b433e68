/*
 * Describes a cache of the world feed kept in a `SqlDatabase`: tiles with their points and
 * clusters, and by id a detail with its weather. The put methods take content together with its
 * etag and a time, while the touch methods take only a time, for content that is still current.
 * The caller passes the times in.
 */
import type { SqlDatabase } from './sql';

/** A tile of the world feed: its zoom level, column and row. */
export interface TileAddress {
  readonly z: number;
  readonly x: number;
  readonly y: number;
}

export interface WorldPoint {
  readonly id: string;
  readonly latitude: number;
  readonly longitude: number;
  /** The APRS symbol's two characters. */
  readonly symbol: string | null;
  readonly reportedAt: number;
  readonly object: boolean;
}

export interface WorldCluster {
  readonly latitude: number;
  readonly longitude: number;
  readonly count: number;
}

export interface WorldTile extends TileAddress {
  /** When the server last answered for the tile, also with word that the stored content is still current. */
  readonly fetchedAt: number;
  readonly etag: string | null;
  readonly points: readonly WorldPoint[];
  readonly clusters: readonly WorldCluster[];
}

/**
 * Body and weather are kept apart, each with its own time and etag. The weather's three fields can
 * be null, as `putDetail` takes no weather.
 */
export interface WorldDetailEntry {
  readonly id: string;
  readonly body: string;
  readonly heardAt: number;
  readonly fetchedAt: number;
  readonly etag: string | null;
  readonly weather: string | null;
  readonly weatherFetchedAt: number | null;
  readonly weatherEtag: string | null;
}

export interface WorldBounds {
  readonly west: number;
  readonly east: number;
  readonly south: number;
  readonly north: number;
}

/**
 * Ages are in milliseconds: 24 hours for points (24 × 3,600,000) and 48 hours for details.
 */
export const WORLD_LIMITS = {
  pointMaxAgeMs: 86_400_000,
  detailMaxAgeMs: 172_800_000,
  maxPoints: 100_000,
  maxDetails: 500,
};
/**
 * Without `as const` the fields are plain numbers, so a caller of `prune` can pass other limits
 * than these.
 */
export type WorldLimits = Readonly<typeof WORLD_LIMITS>;

export declare class WorldCache {
  constructor(db: SqlDatabase);
  tiles(addresses: readonly TileAddress[], now: number): Promise<WorldTile[]>;
  putTile(
    address: TileAddress,
    points: readonly WorldPoint[],
    clusters: readonly WorldCluster[],
    etag: string | null,
    fetchedAt: number,
  ): Promise<void>;
  touchTile(address: TileAddress, at: number): Promise<void>;
  latestPoints(ids: readonly string[]): Promise<ReadonlyMap<string, WorldPoint>>;
  /**
   * Null is a different answer from an empty `points`, so callers have to tell the two apart.
   */
  pointsIn(bounds: WorldBounds): Promise<{ points: WorldPoint[]; fetchedAt: number } | null>;
  recentPoints(since: number, limit: number): Promise<WorldPoint[]>;
  detail(id: string, now: number): Promise<WorldDetailEntry | null>;
  putDetail(id: string, body: string, heardAt: number, etag: string | null, fetchedAt: number): Promise<void>;
  touchDetail(id: string, at: number): Promise<void>;
  putWeather(id: string, weather: string, etag: string | null, at: number): Promise<void>;
  touchWeather(id: string, at: number): Promise<void>;
  prune(now: number, limits?: WorldLimits): Promise<number>;
  dropTile(address: TileAddress): Promise<void>;
  clear(): Promise<void>;
}
