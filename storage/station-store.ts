/*
 * Sets out what callers get and pass when they work with heard stations: a summary record, the
 * points of a track, and the store that takes packets in and answers queries. Packets enter
 * through apply, together with details of the copy received, and the two provenance methods take
 * such details without a packet. Reads give back readonly records, so a change has to go through
 * the store.
 */
import type { Callsign, Packet } from '../core';
import type { CopyMeta, Provenance } from './packet-log';
import type { SqlDatabase } from './sql';

export interface StoredSymbol {
  readonly table: string;
  readonly code: string;
}

export interface Station {
  readonly callsign: string;
  /**
   * Table and code come together or not at all, so one null check covers both.
   */
  readonly symbol: StoredSymbol | null;
  readonly latitude: number | null;
  readonly longitude: number | null;
  /** The position's digits left out, 0 to 4. */
  readonly ambiguity: number | null;
  readonly course: number | null;
  /** In knots. */
  readonly speed: number | null;
  /** In metres. */
  readonly altitude: number | null;
  readonly comment: string | null;
  readonly status: string | null;
  readonly micEStatus: string | null;
  readonly isWeather: boolean;
  readonly isTelemetry: boolean;
  readonly firstHeardAt: number;
  readonly lastHeardAt: number;
  /**
   * May be null although lastHeardAt may not: a station can be on record without a position, so
   * check before placing it on a map.
   */
  readonly lastPositionAt: number | null;
  readonly packetCount: number;
  readonly heardRF: boolean;
  readonly heardInternet: boolean;
  readonly heardOn: readonly string[];
  readonly lastTocall: string | null;
  readonly lastPath: string | null;
  readonly pinned: boolean;
}

/**
 * Unlike a Station, a point has its coordinates for certain; the other readings may still be null.
 */
export interface TrackPoint {
  readonly at: number;
  readonly latitude: number;
  readonly longitude: number;
  readonly course: number | null;
  readonly speed: number | null;
  readonly altitude: number | null;
  readonly ambiguity: number | null;
  /** The time that the report itself carried. */
  readonly reportedAt: number | null;
  /**
   * A point can stand without a packet, so check for null before looking one up.
   */
  readonly packetId: number | null;
}

export interface StationListOptions {
  readonly since?: number;
  readonly search?: string;
  readonly withPositionOnly?: boolean;
  readonly weatherOnly?: boolean;
  readonly limit?: number;
  readonly offset?: number;
}

/** "rf" keeps the points that came over local radio, "is" those that came over the internet; any other text keeps all. */
export type TrackOrigin = string;

export declare class StationStore {
  constructor(database: SqlDatabase);
  /**
   * Lets station writes join a transaction that other stores write in too.
   */
  bound(transaction: SqlDatabase): StationStore;
  apply(packet: Packet, meta: CopyMeta, packetId?: number | null): Promise<{ readonly emergencyTransition: boolean }>;
  addProvenance(station: Callsign, meta: CopyMeta): Promise<void>;
  addPositionProvenance(packetId: number, meta: CopyMeta): Promise<void>;
  get(callsign: string): Promise<Station | undefined>;
  ssids(callsign: string): Promise<readonly Station[]>;
  list(options?: StationListOptions): Promise<readonly Station[]>;
  track(
    callsign: string,
    options?: { readonly since?: number; readonly limit?: number },
  ): Promise<readonly TrackPoint[]>;
  /**
   * The limit here counts for each station, where the one in track applies to a single callsign.
   * Looking up a callsign in the map can give undefined.
   */
  tracks(
    callsigns: readonly string[],
    options?: { readonly since?: number; readonly maxPointsPerStation?: number; readonly origin?: TrackOrigin },
  ): Promise<ReadonlyMap<string, readonly TrackPoint[]>>;
  /**
   * Gives one point for a callsign instead of a list, and the origin must be named, while tracks
   * lets it be left out.
   */
  latestPositions(
    callsigns: readonly string[],
    origin: TrackOrigin,
    options?: { readonly since?: number },
  ): Promise<ReadonlyMap<string, TrackPoint>>;
  count(): Promise<number>;
  clear(): Promise<void>;
  pruneTracks(before: number): Promise<number>;
}
/**
 * Needs just the two flags, so a caller can pass them without a whole Station.
 */
export declare function stationProvenance(station: Pick<Station, 'heardRF' | 'heardInternet'>): Provenance;
