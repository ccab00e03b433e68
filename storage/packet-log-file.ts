/*
 * Declares the text form in which logged packets leave the database and come back: a header line,
 * then a line for each packet. One function passes the text on through a write callback, another
 * returns it as a single string from packets that are already in memory. Reading yields entries,
 * which a last function turns into what replay takes. There are no bodies here.
 */
import type { ReplayEntry } from '../links/replay';
import type { StoredPacket } from './packet-log';
import type { SqlDatabase } from './sql';

export const PACKET_LOG_FORMAT_VERSION = 1;
export const PACKET_LOG_APP_ID = 'quilvane';
/** The app's former name, which older files carry. */
export const LEGACY_PACKET_LOG_APP_ID = 'tollenby';
export const PACKET_LOG_KIND = 'packet-log';

/** The file's first line. */
export interface PacketLogHeader {
  /**
   * The type admits the current id alone, so a header from a file with the former id can't be
   * handed out with that id.
   */
  readonly app: typeof PACKET_LOG_APP_ID;
  readonly kind: typeof PACKET_LOG_KIND;
  /**
   * A plain number, unlike the two fields above, so a header can carry a version other than the
   * current one.
   */
  readonly formatVersion: number;
  readonly exportedAt: number;
  readonly appVersion: string | null;
  readonly count: number;
  /**
   * Null leaves room for a log without packets, which has no first or last time.
   */
  readonly firstAt: number | null;
  readonly lastAt: number | null;
}

/** Every further line: one packet. */
export interface PacketLogEntry {
  readonly at: number;
  /** The packet's TNC2 line. */
  readonly raw: string;
  readonly rf: boolean;
  readonly via: string;
}

/** Receive times, both included. */
export interface PacketLogRange {
  readonly since?: number;
  readonly until?: number;
}

export interface PacketLogStats {
  readonly count: number;
  readonly firstAt: number | null;
  readonly lastAt: number | null;
  readonly estimatedBytes: number;
}

export interface PacketLogExportOptions extends PacketLogRange {
  readonly now: number;
  readonly appVersion?: string | null;
  /** Packets per write. */
  readonly batchSize?: number;
  readonly shouldStop?: () => boolean;
}

export interface PacketLogExportResult {
  readonly count: number;
  readonly bytes: number;
  /**
   * Tells an export that was cut short from a complete one, which count and bytes alone wouldn't
   * show.
   */
  readonly stopped: boolean;
}

export interface PacketLogReadResult {
  readonly header: PacketLogHeader | null;
  readonly entries: readonly PacketLogEntry[];
  /** What was wrong with the first lines that could not be read. */
  readonly skipped: readonly string[];
  /** Why nothing of the file was read. */
  readonly error: string | null;
}

export declare function packetLogStats(database: SqlDatabase, range?: PacketLogRange): Promise<PacketLogStats>;
export declare function exportPacketLog(
  database: SqlDatabase,
  write: (text: string) => Promise<void>,
  options: PacketLogExportOptions,
): Promise<PacketLogExportResult>;
/**
 * The four picked fields correspond to at, raw, rf and via of an entry.
 */
export declare function serializePacketLog(
  packets: readonly Pick<StoredPacket, 'receivedAt' | 'raw' | 'isLocalRF' | 'transportId'>[],
  options: { readonly now: number; readonly appVersion?: string | null },
): string;
export declare function readPacketLog(text: string, options?: { readonly limit?: number }): PacketLogReadResult;
export declare function toReplayEntries(
  entries: readonly PacketLogEntry[],
  options?: { readonly defaultIntervalMs?: number },
): ReplayEntry[];
