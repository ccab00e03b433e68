import type { Frame, Packet } from '../core';
import type { FrameMeta } from '../links/transport';
import type { SqlDatabase } from './sql';

/** What the station did with a packet. */
export type HandledMark = 'gate-is' | 'gate-rf' | 'digi' | 'kiss-tx';

/** How a copy arrived or left. A record that stands for several copies says itself whether one was on the internet. */
export interface CopyMeta extends FrameMeta {
  readonly onInternet?: boolean;
  /** Every link on which the station sent the packet. */
  readonly sentVia?: readonly string[];
}

export type Provenance = 'rf' | 'internet' | 'both' | 'unknown';

export interface StoredPacket {
  /** Rises in the order of logging and is never used again. */
  readonly id: number;
  readonly receivedAt: number;
  /** The TNC2 line of the first copy, as received or sent. */
  readonly raw: string;
  readonly source: string;
  readonly destination: string;
  /** The digipeater hops joined by commas, each used one with its "*". */
  readonly path: string;
  readonly type: Packet['type'];
  readonly dataTypeId: string;
  readonly transportId: string;
  readonly isLocalRF: boolean;
  readonly onInternet: boolean;
  readonly digipeated: boolean;
  readonly qConstruct: string | null;
  readonly igate: string | null;
  readonly forwardedBy: string | null;
  readonly errors: readonly string[];
  readonly sentByUs: boolean;
  /** Every link that the packet was sent on, when there were several. */
  readonly sentVia?: readonly string[];
  readonly handled: readonly HandledMark[];
  /** The number of later copies; lists and single packets carry it. */
  readonly copies?: number;
}

export interface PacketCopy {
  readonly id: number;
  readonly packetId: number;
  readonly receivedAt: number;
  readonly transportId: string;
  readonly isLocalRF: boolean;
  readonly path: string;
  readonly qConstruct: string | null;
  readonly igate: string | null;
}

/** How a later copy was filed under the packet that it repeats. */
export interface CopyFiling {
  readonly found: boolean;
  readonly packetId: number | null;
  /** The paths by which the packet had arrived before. */
  readonly earlierPaths: readonly string[];
  /** When the station sent the packet, for traffic of its own. */
  readonly ownSentAt: number | null;
}

export interface PacketListOptions {
  readonly since?: number;
  readonly until?: number;
  readonly type?: Packet['type'];
  readonly source?: string;
  readonly withErrorsOnly?: boolean;
  readonly rawContains?: string;
  readonly handled?: readonly HandledMark[];
  /** Calls of digipeaters, one of which repeated the packet. */
  readonly repeatedBy?: readonly string[];
  readonly limit?: number;
  readonly offset?: number;
}

export type ReplayHandler = (packet: Packet, meta: CopyMeta, packetId: number) => Promise<void> | void;

export declare class PacketLog {
  constructor(database: SqlDatabase);
  bound(transaction: SqlDatabase): PacketLog;
  append(packet: Packet, meta: CopyMeta, handled?: readonly HandledMark[]): Promise<number>;
  markHandled(frame: Frame, mark: HandledMark, since: number): Promise<number | null>;
  addProvenance(packet: Packet, meta: CopyMeta, since: number): Promise<CopyFiling>;
  addSentVia(frame: Frame, meta: CopyMeta, since: number): Promise<number | null>;
  copiesOf(packetId: number): Promise<readonly PacketCopy[]>;
  copiesFor(packetIds: readonly number[]): Promise<ReadonlyMap<number, readonly PacketCopy[]>>;
  heardDirectSince(since: number): Promise<readonly { readonly callsign: string; readonly lastAt: number }[]>;
  get(packetId: number): Promise<StoredPacket | undefined>;
  adjacent(packetId: number): Promise<{ readonly older: number | null; readonly newer: number | null }>;
  list(options?: PacketListOptions): Promise<readonly StoredPacket[]>;
  count(options?: Pick<PacketListOptions, 'since' | 'until'>): Promise<number>;
  replay(handler: ReplayHandler, pageSize?: number): Promise<number>;
  prune(before: number): Promise<number>;
}
export declare function onInternet(meta: CopyMeta): boolean;
export declare function packetProvenance(packet: Pick<StoredPacket, 'isLocalRF' | 'onInternet'>): Provenance;
export declare function parseHandled(text: string | null | undefined): readonly HandledMark[];
