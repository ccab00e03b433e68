/*
 * Describes the telemetry definitions kept for a callsign and the store around them: packets go in
 * through `apply`, and `get` answers one set, or null.
 */
import type { Packet } from '../core';
import type { CopyMeta } from './packet-log';
import type { SqlDatabase } from './sql';

export interface TelemetryEquation {
  readonly a: number;
  readonly b: number;
  readonly c: number;
}

/** What the numbers of a station's telemetry reports mean: its 5 analogue channels, then its 8 bits. */
export interface TelemetryDefinitionSet {
  readonly callsign: string;
  readonly names: readonly (string | null)[];
  readonly units: readonly (string | null)[];
  readonly equations: readonly TelemetryEquation[];
  readonly bitSense: readonly boolean[];
  /**
   * In APRS the title comes in the same message as the bit senses, so it has no time of its own
   * below.
   */
  readonly projectTitle: string | null;
  /**
   * APRS sends names, units, equations and bit senses in separate messages, so each has its own
   * time.
   */
  readonly namesAt: number | null;
  readonly unitsAt: number | null;
  readonly equationsAt: number | null;
  readonly bitsAt: number | null;
}

export declare class TelemetryStore {
  constructor(database: SqlDatabase);
  bound(transaction: SqlDatabase): TelemetryStore;
  apply(packet: Packet, meta: CopyMeta): Promise<void>;
  get(callsign: string): Promise<TelemetryDefinitionSet | null>;
  clear(): Promise<void>;
}
export declare function backfillDefinitions(database: SqlDatabase): Promise<number>;
