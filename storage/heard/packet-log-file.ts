/*
 * Turns the packet log into a text file with one JSON object per line, a header first and then a
 * packet on each line, and reads such a file back. An export takes its header from the statistics,
 * then pages through the database and hands each batch to the caller's writer. Reading judges line
 * by line and gathers notes on what it can't use, so that one damaged line doesn't cost the rest.
 * The entries read can then be given offsets for a replay. Writers and the reader share the
 * version, app name and kind below, which therefore decide whether older files remain readable.
 */
import type { ReplayEntry } from '../../links/replay';
import type { SqlDatabase, SqlValue } from '../sql';
import { fromSqlBool, numberOf, queryOne, textOf } from '../sql-values';
import { utf8ByteLength } from '../threads/thread-ids';
import type { StoredPacket } from './packet-log';

/**
 * The reader refuses any file with a higher number, so raising it shuts out the builds that came
 * before.
 */
export const PACKET_LOG_FORMAT_VERSION = 1;
export const PACKET_LOG_APP_ID = 'quilvane';
/** The app's former name, which older files carry. */
export const LEGACY_PACKET_LOG_APP_ID = 'tollenby';
export const PACKET_LOG_KIND = 'packet-log';

/** The file's first line. */
export interface PacketLogHeader {
  readonly app: typeof PACKET_LOG_APP_ID;
  readonly kind: typeof PACKET_LOG_KIND;
  readonly formatVersion: number;
  readonly exportedAt: number;
  readonly appVersion: string | null;
  /**
   * Counted before the packets are written. The file may hold fewer when the export was stopped,
   * or more when packets were logged meanwhile.
   */
  readonly count: number;
  readonly firstAt: number | null;
  readonly lastAt: number | null;
}

/** Every further line: one packet. */
export interface PacketLogEntry {
  /**
   * 0 stands for an unknown time.
   */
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
  /**
   * Counts characters, not bytes, and knows nothing of escapes, so a real file can be larger.
   */
  readonly estimatedBytes: number;
}

export interface PacketLogExportOptions extends PacketLogRange {
  readonly now: number;
  readonly appVersion?: string | null;
  /** Packets per write. */
  readonly batchSize?: number;
  /**
   * Asked before each batch; a batch once begun is written out.
   */
  readonly shouldStop?: () => boolean;
}

export interface PacketLogExportResult {
  readonly count: number;
  readonly bytes: number;
  /**
   * True whenever `shouldStop` ended the export, even if the last packet had been written by then.
   */
  readonly stopped: boolean;
}

export interface PacketLogReadResult {
  /**
   * Null for a refused file, but also for one that begins with packets right away; its entries are
   * read all the same.
   */
  readonly header: PacketLogHeader | null;
  readonly entries: readonly PacketLogEntry[];
  /** What was wrong with the first lines that could not be read. */
  readonly skipped: readonly string[];
  /** Why nothing of the file was read. */
  readonly error: string | null;
}

/** What a packet's line holds besides its texts, for the estimate of a file's size. */
const BYTES_AROUND_PACKET = 46;
const MAX_NOTES = 20;
const PACKETS_PER_STEP = 2000;

/**
 * Walks the packet numbers in fixed steps and adds up what lies within the range. With no packet
 * there, the count is 0 and both times stay null.
 */
export async function packetLogStats(database: SqlDatabase, range: PacketLogRange = {}): Promise<PacketLogStats> {
  const { condition, values } = rangeClause(range);
  // Two subqueries, because SQLite finds a lone `min` or `max` at the end of the key, but reads
  // the whole table for both in one.
  const ends = await queryOne(
    database,
    'SELECT (SELECT min(id) FROM packets) AS first, (SELECT max(id) FROM packets) AS last',
  );
  let count = 0;
  let estimatedBytes = 0;
  let firstAt: number | null = null;
  let lastAt: number | null = null;
  // In steps: over millions of packets at once, the sum would hold up the links.
  for (let from = numberOf(ends?.first); from <= numberOf(ends?.last); from += PACKETS_PER_STEP) {
    // `BETWEEN` includes both ends, hence the `- 1`: starting from 1, the steps cover 1 to 2000,
    // then 2001 to 4000, and no packet counts twice.
    const step = await queryOne(
      database,
      `SELECT count(*) AS count, sum(length(raw) + length(transport_id)) AS chars,
         min(received_at) AS first, max(received_at) AS last
       FROM packets WHERE id BETWEEN ? AND ? AND ${condition}`,
      [from, from + PACKETS_PER_STEP - 1, ...values],
    );
    // A step may find nothing, where packets were deleted or lie outside the range. Its minimum
    // and maximum are then null and must not enter the times.
    if (!step?.count) continue;
    count += numberOf(step.count);
    estimatedBytes += numberOf(step.chars) + BYTES_AROUND_PACKET * numberOf(step.count);
    // Compared in each step, since a clock that was set back gives later packets earlier times.
    firstAt = Math.min(firstAt ?? Number.POSITIVE_INFINITY, numberOf(step.first));
    lastAt = Math.max(lastAt ?? 0, numberOf(step.last));
  }
  return { count, firstAt, lastAt, estimatedBytes };
}

/** Hands the log to `write` in pieces, in the order in which the packets were logged. */
export async function exportPacketLog(
  database: SqlDatabase,
  write: (text: string) => Promise<void>,
  options: PacketLogExportOptions,
): Promise<PacketLogExportResult> {
  const { now, appVersion = null, batchSize = 1000, shouldStop } = options;
  let bytes = 0;
  const writeLines = async (lines: readonly string[]) => {
    const text = lines.join('');
    bytes += utf8ByteLength(text);
    await write(text);
  };

  // The statistics have to come first, because the header that holds them is the first line of the
  // file.
  const { count: announced, firstAt, lastAt } = await packetLogStats(database, options);
  await writeLines([headerLine({ exportedAt: now, appVersion, count: announced, firstAt, lastAt })]);

  const { condition, values } = rangeClause(options);
  let count = 0;
  // Each batch goes on after the last number written instead of skipping rows by offset, so
  // deletions between batches make it neither repeat nor miss a packet.
  let lastId = 0;
  while (!shouldStop?.()) {
    const rows = await database.query(
      `SELECT id, received_at, raw, transport_id, is_local_rf FROM packets
       WHERE id > ? AND ${condition} ORDER BY id LIMIT ?`,
      [lastId, ...values, batchSize],
    );
    const last = rows.at(-1);
    // The end shows only in an empty batch: three packets in batches of two take three queries,
    // with 2, 1 and 0 rows.
    if (!last) return { count, bytes, stopped: false };
    await writeLines(
      rows.map((row) =>
        packetLine({
          receivedAt: numberOf(row.received_at),
          raw: textOf(row.raw),
          isLocalRF: fromSqlBool(row.is_local_rf),
          transportId: textOf(row.transport_id),
        }),
      ),
    );
    count += rows.length;
    lastId = numberOf(last.id);
  }
  return { count, bytes, stopped: true };
}

type LoggedPacket = Pick<StoredPacket, 'receivedAt' | 'raw' | 'isLocalRF' | 'transportId'>;

/** The file of packets that are at hand already, the oldest first. */
export function serializePacketLog(
  packets: readonly LoggedPacket[],
  options: { readonly now: number; readonly appVersion?: string | null },
): string {
  // Sorts a copy, since `sort` would reorder the caller's array. The order is by time here,
  // whereas `exportPacketLog` goes by packet number.
  const sorted = [...packets].sort((a, b) => a.receivedAt - b.receivedAt);
  const header = headerLine({
    exportedAt: options.now,
    appVersion: options.appVersion ?? null,
    count: sorted.length,
    firstAt: sorted[0]?.receivedAt ?? null,
    lastAt: sorted.at(-1)?.receivedAt ?? null,
  });
  return header + sorted.map(packetLine).join('');
}

/** Reads whatever can be read; only a file of another app or of a newer format is refused as a whole. */
export function readPacketLog(text: string, options: { readonly limit?: number } = {}): PacketLogReadResult {
  let header: PacketLogHeader | null = null;
  const entries: PacketLogEntry[] = [];
  const skipped: string[] = [];
  // Blank lines are passed over but keep their place in the numbering, so a note names the line
  // that an editor shows.
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    if (line.trim() === '') continue;
    // The limit counts packets, not lines; what follows the last one wanted is neither parsed nor
    // noted.
    if (options.limit !== undefined && entries.length >= options.limit) break;
    const read = readLine(line, index === 0);
    // Only the first line can be refused, so no entries are thrown away here.
    if ('refused' in read) return { header: null, entries: [], skipped: [], error: read.refused };
    if ('header' in read) header = read.header;
    else if ('entry' in read) entries.push(read.entry);
    else if (skipped.length < MAX_NOTES) skipped.push(`Line ${index + 1}: ${read.note}`);
  }
  return { header, entries, skipped, error: null };
}

/** The packets as the replay link takes them: at their recorded pace, or evenly spaced where no time is known. */
export function toReplayEntries(
  entries: readonly PacketLogEntry[],
  options: { readonly defaultIntervalMs?: number } = {},
): ReplayEntry[] {
  const { defaultIntervalMs = 1000 } = options;
  // The first known time in file order, not the smallest. With 5000 first, 8000 gets the offset
  // 3000, and 4000 gets 0 instead of a negative one. An entry without a time falls back on its
  // place in the list: the third one gets 2000 at the default interval.
  const firstAt = entries.find(({ at }) => at > 0)?.at;
  return entries.map(({ raw, at }, index) =>
    firstAt !== undefined && at > 0
      ? { line: raw, offsetMs: Math.max(0, at - firstAt), at }
      : { line: raw, offsetMs: index * defaultIntervalMs },
  );
}

/**
 * Exactly one member is present in each case, and the caller tells the cases apart by its name.
 */
type ReadLine =
  | { readonly header: PacketLogHeader }
  | { readonly entry: PacketLogEntry }
  | { readonly note: string }
  | { readonly refused: string };

function readLine(line: string, isFirst: boolean): ReadLine {
  let value: unknown;
  try {
    value = JSON.parse(line);
  } catch {
    return { note: 'not valid JSON' };
  }
  // `typeof` also answers "object" for null and arrays, which have no members to read.
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return { note: 'not an object' };
  const members = value as Readonly<Record<string, unknown>>;
  // A first line of another kind isn't refused but tried as a packet, which lets files without a
  // header through.
  if (isFirst && members.kind === PACKET_LOG_KIND) return readHeader(members);
  const { at, raw, rf, via } = members;
  if (typeof raw !== 'string' || raw === '') return { note: 'no packet on it' };
  // Wrong types fall back instead of costing the packet. Only a real `true` makes it a radio
  // packet; the text "true" doesn't.
  return {
    entry: { at: finiteOr(at, 0), raw, rf: rf === true, via: typeof via === 'string' ? via : 'replay' },
  };
}

function readHeader(members: Readonly<Record<string, unknown>>): ReadLine {
  const { app, appVersion, firstAt, lastAt } = members;
  // A header without an app name passes; a different name is refused, whatever its type.
  if (app !== undefined && app !== PACKET_LOG_APP_ID && app !== LEGACY_PACKET_LOG_APP_ID) {
    return { refused: `This is not a Quilvane packet log (app is ${JSON.stringify(app)}).` };
  }
  // A missing or non-numeric version is read as 1, the first format.
  const formatVersion = typeof members.formatVersion === 'number' ? members.formatVersion : 1;
  if (formatVersion > PACKET_LOG_FORMAT_VERSION) {
    return {
      refused: `Written by a newer version of the app (format ${formatVersion}, this build reads ${PACKET_LOG_FORMAT_VERSION}).`,
    };
  }
  // Files under the former name come out with the current one, so callers have a single name to
  // deal with.
  return {
    header: {
      app: PACKET_LOG_APP_ID,
      kind: PACKET_LOG_KIND,
      formatVersion,
      exportedAt: finiteOr(members.exportedAt, 0),
      appVersion: typeof appVersion === 'string' ? appVersion : null,
      count: finiteOr(members.count, 0),
      firstAt: typeof firstAt === 'number' ? firstAt : null,
      lastAt: typeof lastAt === 'number' ? lastAt : null,
    },
  };
}

function headerLine(header: Omit<PacketLogHeader, 'app' | 'kind' | 'formatVersion'>): string {
  const { exportedAt, appVersion, count, firstAt, lastAt } = header;
  // `JSON.stringify` keeps this order of members, so rearranging them changes the text of every
  // exported header.
  const line: PacketLogHeader = {
    app: PACKET_LOG_APP_ID,
    kind: PACKET_LOG_KIND,
    formatVersion: PACKET_LOG_FORMAT_VERSION,
    exportedAt,
    appVersion,
    count,
    firstAt,
    lastAt,
  };
  return `${JSON.stringify(line)}\n`;
}

/**
 * JSON escapes line breaks inside the raw text, which keeps each packet on a line of its own.
 */
function packetLine({ receivedAt, raw, isLocalRF, transportId }: LoggedPacket): string {
  const line: PacketLogEntry = { at: receivedAt, raw, rf: isLocalRF, via: transportId };
  return `${JSON.stringify(line)}\n`;
}

/** Both bounds are part of the range. */
function rangeClause({ since, until }: PacketLogRange): { condition: string; values: readonly SqlValue[] } {
  // `TRUE` keeps the condition valid when neither bound is given, since the statements put it
  // after an `AND`.
  const conditions = ['TRUE'];
  if (since !== undefined) conditions.push('received_at >= ?');
  if (until !== undefined) conditions.push('received_at <= ?');
  // The values stand in the order of their placeholders. The filter drops undefined alone, so a
  // bound of 0 still counts.
  return { condition: conditions.join(' AND '), values: [since, until].filter((time) => time !== undefined) };
}

/**
 * JSON can yield an infinite number, as from `1e999`, so the type alone isn't enough.
 */
function finiteOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}
