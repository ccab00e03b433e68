import type { SqlDatabase } from './sql';

/** Why the station could not receive: in the background, links gone silent, or no link at all. */
export type ReceptionGapReason = 'background' | 'stale' | 'offline';

export interface ReceptionGap {
  readonly id: number;
  readonly startedAt: number;
  readonly endedAt: number;
  readonly reason: ReceptionGapReason;
}

export declare class ReceptionLog {
  constructor(database: SqlDatabase);
  record(startedAt: number, endedAt: number, reason: ReceptionGapReason): Promise<number>;
  list(options?: {
    readonly since?: number;
    readonly until?: number;
    readonly limit?: number;
  }): Promise<readonly ReceptionGap[]>;
  prune(before: number): Promise<number>;
}

export interface PruneHeardOptions {
  readonly now: number;
  /** Rows last heard before this time go; null keeps rows of any age. */
  readonly cutoff: number | null;
  /** Calls, in capitals, of the station's identities. */
  readonly ownCalls: readonly string[];
}

export interface PrunedHeard {
  readonly stationsPruned: number;
  readonly objectsPruned: number;
  readonly telemetryDefinitionsPruned: number;
}
export declare function pruneHeard(database: SqlDatabase, options: PruneHeardOptions): Promise<PrunedHeard>;
