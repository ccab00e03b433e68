import type { SqlDatabase } from './sql';
import type { StatsStore } from './stats-store';

/** How old a track point may be to stand for the place from which the station transmitted. */
export const ORIGIN_MAX_AGE_MS = 1_800_000;
/** A longer hop is a wrong position, not a radio path. */
export const MAX_REACH_LEG_M = 1_000_000;

interface Place {
  readonly latitude: number;
  readonly longitude: number;
}

/** A packet that the station sent. */
export interface EchoOrigin {
  readonly call: string;
  readonly ssid: number;
  readonly at: number;
  readonly position?: Place & { readonly ambiguity?: number };
  /** An object stands elsewhere than the station that reports it. */
  readonly isObject: boolean;
}

/** One copy of it as it was heard back. */
export interface EchoCopy {
  readonly path: string;
  readonly igate: string | null;
  readonly qConstruct: string | null;
}

export interface EchoMeasure {
  readonly newLegsM: readonly number[];
  readonly reachM: number | null;
  readonly newCarriers: readonly { readonly call: string; readonly meters: number | null }[];
}

export interface StatsBackfillOptions {
  readonly now?: number;
  /** Links whose packets don't count, such as a replayed capture. */
  readonly excludeTransports?: readonly string[];
}

export declare function countEcho(
  database: SqlDatabase,
  store: StatsStore,
  origin: EchoOrigin,
  copies: readonly EchoCopy[],
): Promise<void>;
export declare function backfillStats(
  database: SqlDatabase,
  store: StatsStore,
  options?: StatsBackfillOptions,
): Promise<number | null>;
