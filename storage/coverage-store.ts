/*
 * Declares a store that gathers packets into counted cells of the map, with the types that go in
 * and out. Packets enter through the apply methods or `backfill`, and `list` answers a query with
 * groups of cells. Single cells leave through `exportOwn` and come back through `merge`.
 */
import type { Callsign, Packet } from '../core';
import type { FrameMeta } from '../links/transport';
import type { SqlDatabase } from './sql';

/**
 * One cell spans 1 / 2000 = 0.0005 degrees, about 56 m from south to north; with a factor of 4, a
 * drawn group spans 0.002 degrees.
 */
export const COVERAGE_CELLS_PER_DEGREE = 2000;

export interface CoverageQuery {
  /** "mine" lists where the station's own packets got out, anything else where anybody's did. */
  readonly scope?: 'mine' | 'everyone';
  readonly digi?: string;
  readonly since?: number;
  readonly bbox?: { readonly south: number; readonly north: number; readonly west: number; readonly east: number };
  /** How many cells along each axis are drawn as one. */
  readonly factor?: number;
  readonly limit?: number;
}

/** A group of cells, at the mean position of what was heard in it. */
export interface CoverageCell {
  readonly latitude: number;
  readonly longitude: number;
  readonly hits: number;
  readonly cells: number;
  readonly firstAt: number;
  readonly lastAt: number;
}

/**
 * Unlike CoverageCell this is one cell and no group, so it has no `cells` count but keeps `digi`
 * and `extra`.
 */
export interface CoverageExportCell {
  readonly latitude: number;
  readonly longitude: number;
  readonly hits: number;
  readonly extra: number;
  readonly digi: string;
  readonly firstAt: number;
  readonly lastAt: number;
}

export interface CoverageBackfill {
  readonly identities?: readonly Callsign[];
  readonly cutoff: number;
  readonly after?: number;
  readonly batch?: number;
  readonly onProgress?: (after: number) => Promise<void>;
}

export declare class CoverageStore {
  constructor(db: SqlDatabase);
  bound(transaction: SqlDatabase): CoverageStore;
  apply(
    packet: Packet,
    meta: FrameMeta,
    identities: readonly Callsign[],
    options?: { extra?: boolean },
  ): Promise<boolean>;
  applyCopy(
    packet: Packet,
    meta: FrameMeta,
    identities: readonly Callsign[],
    earlierPaths: readonly string[],
  ): Promise<boolean>;
  applyRepeat(packet: Packet, at: number, identities: readonly Callsign[], packetId: number | null): Promise<boolean>;
  list(query?: CoverageQuery): Promise<CoverageCell[]>;
  exportOwn(limit: number): Promise<CoverageExportCell[]>;
  /**
   * The caller has to say whose the cell is, because the exported shape doesn't tell.
   */
  merge(cell: CoverageExportCell & { readonly mine: boolean }): Promise<void>;
  clearMine(): Promise<void>;
  backfill(options: CoverageBackfill): Promise<number>;
  count(scope?: 'mine'): Promise<number>;
  prune(cutoff: number): Promise<number>;
  clear(): Promise<void>;
  hasDigi(callsign: string): Promise<boolean>;
}
