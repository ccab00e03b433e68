/*
 * Declares, without bodies, a store that takes in packets together with the details of their
 * copies and gives back objects by name or as a list.
 */
import type { Packet } from '../core';
import type { CopyMeta } from './packet-log';
import type { SqlDatabase } from './sql';
import type { StoredSymbol } from './station-store';

/** An object or item: both are known by name alone. */
export interface AprsObject {
  readonly name: string;
  readonly owner: string;
  readonly symbol: StoredSymbol | null;
  /**
   * Compare with null rather than test for truth: 0 is a valid latitude, and the same goes for
   * longitude, course and speed.
   */
  readonly latitude: number | null;
  readonly longitude: number | null;
  readonly ambiguity: number | null;
  readonly course: number | null;
  readonly speed: number | null;
  readonly comment: string | null;
  readonly live: boolean;
  readonly firstHeardAt: number;
  readonly lastHeardAt: number;
  readonly packetCount: number;
  /**
   * Separate from heardInternet, since an object can have been heard both ways.
   */
  readonly heardRF: boolean;
  readonly heardInternet: boolean;
  readonly heardOn: readonly string[];
}

export interface ObjectListOptions {
  readonly liveOnly?: boolean;
  readonly since?: number;
  readonly limit?: number;
}

export declare class ObjectStore {
  constructor(database: SqlDatabase);
  bound(transaction: SqlDatabase): ObjectStore;
  apply(packet: Packet, meta: CopyMeta): Promise<void>;
  addProvenance(packet: Packet, meta: CopyMeta): Promise<void>;
  get(name: string): Promise<AprsObject | undefined>;
  list(options?: ObjectListOptions): Promise<readonly AprsObject[]>;
  clear(): Promise<void>;
}
