import { type Callsign, callsignEquals, type Frame, formatCallsign, isWithoutFix, type Packet } from '../../core';
import { dedupKey, type FrameMeta } from '../../links/transport';
import { deleteInBatches } from '../batched-deletes';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import { fromSqlBool, numberOf, queryNumber, queryOne, textOf, toSqlBool } from '../sql-values';
import { entriesOfFrame, entriesOfPath, namedRepeater, type PathEntry, repeatedOnAir } from './path-rules';

/** A cell is about 56 metres high. */
export const COVERAGE_CELLS_PER_DEGREE = 2000;
/** What makes every cell number positive, so that whole-number division groups cells alike on both sides of zero. */
export const COVERAGE_LAT_OFFSET = 90 * COVERAGE_CELLS_PER_DEGREE;
export const COVERAGE_LON_OFFSET = 180 * COVERAGE_CELLS_PER_DEGREE;

/** How long the station remembers what its own digipeater repeated. */
const OWN_REPEAT_WINDOW_MS = 30_000;

/** The most digits left out of a position that still says where in the grid it lies. */
const MAX_AMBIGUITY = 1;

/** What one statement groups, in some 20 ms. */
const ROWS_PER_BAND = 10_000;

/** Cells from one latitude to another, both included. */
interface Band {
  readonly south: number;
  readonly north: number;
}

export interface CoverageQuery {
  /** "mine" lists where the station's own packets got out, anything else where anybody's did. */
  readonly scope?: 'mine' | 'everyone';
  /** Only what this digipeater repeated. */
  readonly digi?: string;
  readonly since?: number;
  readonly bbox?: { readonly south: number; readonly north: number; readonly west: number; readonly east: number };
  /** How many cells along each axis become one. */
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

export interface CoverageExportCell {
  readonly latitude: number;
  readonly longitude: number;
  readonly hits: number;
  /** How many of the hits were further copies of a packet already counted, through another digipeater. */
  readonly extra: number;
  /** Empty when the digipeater answered to a general alias. */
  readonly digi: string;
  readonly firstAt: number;
  readonly lastAt: number;
}

interface CoverageBackfill {
  readonly identities?: readonly Callsign[];
  /** Later positions were counted when they were heard. */
  readonly cutoff: number;
  /** The last track point that an earlier run finished. */
  readonly after?: number;
  readonly batch?: number;
  /** Keeps the last track point done, in the transaction that counts the batch. */
  readonly onProgress?: (after: number, transaction: SqlDatabase) => Promise<void>;
}

export function coverageCellIndex(degrees: number): number {
  return Math.floor(degrees * COVERAGE_CELLS_PER_DEGREE);
}

export function coverageCellCentre(index: number): number {
  return (index + 0.5) / COVERAGE_CELLS_PER_DEGREE;
}

/**
 * Where packets were heard after a digipeater had repeated them, counted on a fixed grid. Each packet counts once,
 * and once more for every further digipeater that is seen to have repeated it first.
 */
export class CoverageStore {
  private readonly database: SqlDatabase;
  private readonly ownRepeats: OwnRepeats;

  constructor(database: SqlDatabase, ownRepeats = new OwnRepeats()) {
    this.database = database;
    this.ownRepeats = ownRepeats;
  }

  /** A store inside a transaction. It shares the memory of the station's own repeats. */
  bound(transaction: SqlDatabase): CoverageStore {
    return new CoverageStore(transaction, this.ownRepeats);
  }

  /** Counts the first copy of a packet; true when it was a hit. */
  async apply(
    packet: Packet,
    meta: FrameMeta,
    identities: readonly Callsign[],
    options: { readonly extra?: boolean } = {},
  ): Promise<boolean> {
    const { frame } = packet;
    // The station counted the packet already when its own digipeater repeated it.
    if (this.ownRepeats.find(frame, meta.receivedAt) && repeatedBySelf(frame, identities)) return false;
    return this.countHit(packet, meta.receivedAt, identities, options.extra === true);
  }

  /** Counts a later copy, given the paths of the copies before it. */
  async applyCopy(
    packet: Packet,
    meta: FrameMeta,
    identities: readonly Callsign[],
    earlierPaths: readonly string[],
  ): Promise<boolean> {
    const earlier = earlierPaths.map(entriesOfPath);
    const ownRepeat = this.ownRepeats.find(packet.frame, meta.receivedAt);
    return this.countCopy(packet, meta.receivedAt, identities, ownRepeat ? [...earlier, ownRepeat] : earlier);
  }

  /** Counts a packet that the station's own digipeater has just repeated. `packetId` is the packet as first heard. */
  async applyRepeat(
    packet: Packet,
    at: number,
    identities: readonly Callsign[],
    packetId: number | null,
  ): Promise<boolean> {
    const { frame } = packet;
    if (!repeatedBySelf(frame, identities) || !countedPosition(packet) || this.ownRepeats.find(frame, at)) return false;
    this.ownRepeats.remember(frame, at);
    const arrivals = packetId === null ? [] : await this.arrivalsOf(packetId);
    const throughOthers = arrivals.filter((entries) => !isOwn(namedRepeater(entries), identities));
    return this.countCopy(packet, at, identities, throughOthers);
  }

  /** What the map shows: groups of cells, the busiest first. */
  async list(query: CoverageQuery = {}): Promise<CoverageCell[]> {
    const { digi, bbox, limit = 4000 } = query;
    const factor = Math.max(1, Math.floor(query.factor ?? 1));
    const whole: Band = {
      south: bbox ? coverageCellIndex(bbox.south) : -COVERAGE_LAT_OFFSET,
      north: bbox ? coverageCellIndex(bbox.north) : COVERAGE_LAT_OFFSET,
    };
    const bands = await this.bandsOf(whole, factor, digi);
    const groups: CoverageCell[] = [];
    for (const band of bands) groups.push(...(await this.listBand(query, factor, limit, band)));
    return groups.sort((a, b) => b.hits - a.hits).slice(0, limit);
  }

  /** Cuts the grid into bands that are listed one by one: years of coverage at once would hold up the links. */
  private async bandsOf(whole: Band, factor: number, digi: string | undefined): Promise<readonly Band[]> {
    const { where, values } = conditionsOf({ digi }, whole);
    const rowsOfCells = new Map<number, number>();
    for (const table of ['coverage', 'coverage_remote']) {
      const sql = `SELECT cell_lat, count(*) AS rows FROM ${table} ${where} GROUP BY cell_lat`;
      for (const { cell_lat, rows } of await this.database.query(sql, values)) {
        rowsOfCells.set(numberOf(cell_lat), (rowsOfCells.get(numberOf(cell_lat)) ?? 0) + numberOf(rows));
      }
    }
    const bands: Band[] = [];
    let rowsInBand = 0;
    let lastGroup: number | null = null;
    for (const [lat, rows] of [...rowsOfCells].sort(([a], [b]) => a - b)) {
      const group = Math.floor((lat + COVERAGE_LAT_OFFSET) / factor);
      const band = bands.at(-1);
      // Cells that are drawn as one belong into one band.
      if (band && (group === lastGroup || rowsInBand + rows <= ROWS_PER_BAND)) {
        bands[bands.length - 1] = { south: band.south, north: lat };
        rowsInBand += rows;
      } else {
        bands.push({ south: lat, north: lat });
        rowsInBand = rows;
      }
      lastGroup = group;
    }
    return bands;
  }

  private async listBand(query: CoverageQuery, factor: number, limit: number, band: Band): Promise<CoverageCell[]> {
    const { where, values } = conditionsOf(query, band);
    // The user's devices often hear the same packets, so the counts of several are never added: the largest stands.
    // With max() SQLite takes the other columns from the row that holds the maximum.
    const rows = await this.database.query(
      `WITH counted AS (
         SELECT cell_lat, cell_lon, mine, digi, hits, extra, sum_lat, sum_lon, first_at, last_at
         FROM coverage ${where}
         UNION ALL
         SELECT cell_lat, cell_lon, mine, digi, hits, extra, sum_lat, sum_lon, first_at, last_at
         FROM coverage_remote ${where}
       ), merged AS (
         SELECT cell_lat, cell_lon, max(hits) AS hits, extra, sum_lat, sum_lon, first_at, last_at
         FROM counted GROUP BY cell_lat, cell_lon, mine, digi
       )
       SELECT sum(${query.digi === undefined ? 'hits - extra' : 'hits'}) AS weight,
         count(DISTINCT cell_lat * 1000000 + cell_lon) AS cells,
         sum(sum_lat) / sum(hits) AS latitude, sum(sum_lon) / sum(hits) AS longitude,
         min(first_at) AS first_at, max(last_at) AS last_at
       FROM merged
       GROUP BY (cell_lat + ${COVERAGE_LAT_OFFSET}) / CAST(? AS INTEGER),
         (cell_lon + ${COVERAGE_LON_OFFSET}) / CAST(? AS INTEGER)
       HAVING weight > 0 ORDER BY weight DESC LIMIT ?`,
      [...values, ...values, factor, factor, limit],
    );
    return rows.map((row) => ({
      latitude: numberOf(row.latitude),
      longitude: numberOf(row.longitude),
      hits: numberOf(row.weight),
      cells: numberOf(row.cells),
      firstAt: numberOf(row.first_at),
      lastAt: numberOf(row.last_at),
    }));
  }

  /** The cells that the station's own packets reached, as this device counted them. */
  async exportOwn(limit: number): Promise<CoverageExportCell[]> {
    const rows = await this.database.query(
      `SELECT cell_lat, cell_lon, digi, hits, extra, sum_lat, sum_lon, first_at, last_at FROM coverage
       WHERE mine = 1 ORDER BY hits DESC, cell_lat, cell_lon, digi LIMIT ?`,
      [limit],
    );
    return rows.map((row) => ({
      latitude: meanInCell(numberOf(row.sum_lat) / numberOf(row.hits), numberOf(row.cell_lat)),
      longitude: meanInCell(numberOf(row.sum_lon) / numberOf(row.hits), numberOf(row.cell_lon)),
      hits: numberOf(row.hits),
      extra: numberOf(row.extra),
      digi: textOf(row.digi),
      firstAt: numberOf(row.first_at),
      lastAt: numberOf(row.last_at),
    }));
  }

  async merge(cell: CoverageExportCell & { readonly mine: boolean }): Promise<void> {
    const hits = Math.max(1, Math.floor(cell.hits));
    const extra = Math.min(hits, Math.max(0, Math.floor(cell.extra)));
    await this.add({ ...cell, hits, extra });
  }

  async clearMine(): Promise<void> {
    await this.database.execute('DELETE FROM coverage WHERE mine = 1');
  }

  /** Counts what was heard before coverage was counted, and answers how many hits that gave. */
  async backfill(options: CoverageBackfill): Promise<number> {
    const { identities = [], cutoff, batch = 1000, onProgress } = options;
    let after = options.after ?? -1;
    let counted = 0;
    for (;;) {
      const rows = await this.database.query(
        `SELECT p.id, p.latitude, p.longitude, p.ambiguity, p.at, k.path, k.source_call, k.source_ssid
         FROM positions AS p JOIN packets AS k ON k.id = p.packet_id
         WHERE p.id > ? AND p.at < ? ORDER BY p.id LIMIT ?`,
        [after, cutoff, batch],
      );
      const last = rows.at(-1);
      if (!last) return counted;
      after = numberOf(last.id);
      await this.database.transaction(async (transaction) => {
        const store = this.bound(transaction);
        for (const row of rows) if (await store.countTrackPoint(row, identities)) counted++;
        await onProgress?.(after, transaction);
      });
    }
  }

  count(scope?: 'mine'): Promise<number> {
    const condition = scope === 'mine' ? 'WHERE mine = 1' : '';
    return queryNumber(this.database, `SELECT count(*) FROM coverage ${condition}`);
  }

  /** Drops the cells in which nothing was heard since the given time. */
  prune(cutoff: number): Promise<number> {
    return deleteInBatches(this.database, 'coverage', 'last_at < ?', [cutoff]);
  }

  async clear(): Promise<void> {
    await this.database.execute('DELETE FROM coverage');
  }

  async hasDigi(callsign: string): Promise<boolean> {
    const digi = callsign.toUpperCase();
    const row = await queryOne(
      this.database,
      `SELECT EXISTS (SELECT 1 FROM coverage WHERE digi = ?) OR EXISTS (SELECT 1 FROM coverage_remote WHERE digi = ?)
       AS known`,
      [digi, digi],
    );
    return fromSqlBool(row?.known);
  }

  private async countHit(
    packet: Packet,
    at: number,
    identities: readonly Callsign[],
    isExtra: boolean,
  ): Promise<boolean> {
    const position = countedPosition(packet);
    if (!position) return false;
    const { frame } = packet;
    const repeater = namedRepeater(entriesOfFrame(frame));
    if (isOwn(repeater, identities)) this.ownRepeats.remember(frame, at);
    const mine = identities.some((own) => callsignEquals(own, frame.source));
    await this.record(position.latitude, position.longitude, mine, at, repeater ?? '', isExtra);
    return true;
  }

  private async countCopy(
    packet: Packet,
    at: number,
    identities: readonly Callsign[],
    earlier: readonly (readonly PathEntry[])[],
  ): Promise<boolean> {
    const entries = entriesOfFrame(packet.frame);
    if (!repeatedOnAir(entries)) return false;
    const earlierOnAir = earlier.filter(repeatedOnAir);
    if (earlierOnAir.length === 0) return this.countHit(packet, at, identities, false);
    const repeater = namedRepeater(entries)?.toUpperCase();
    if (!repeater || earlierOnAir.some((known) => namedRepeater(known)?.toUpperCase() === repeater)) return false;
    return this.countHit(packet, at, identities, true);
  }

  private async countTrackPoint(row: SqlRow, identities: readonly Callsign[]): Promise<boolean> {
    const entries = entriesOfPath(textOf(row.path));
    if (numberOf(row.ambiguity) > MAX_AMBIGUITY || !repeatedOnAir(entries)) return false;
    const source = { call: textOf(row.source_call), ssid: numberOf(row.source_ssid) };
    const mine = identities.some((own) => callsignEquals(own, source));
    const repeater = namedRepeater(entries) ?? '';
    await this.record(numberOf(row.latitude), numberOf(row.longitude), mine, numberOf(row.at), repeater, false);
    return true;
  }

  private record(
    latitude: number,
    longitude: number,
    mine: boolean,
    at: number,
    digi: string,
    isExtra: boolean,
  ): Promise<void> {
    return this.add({ latitude, longitude, mine, digi, hits: 1, extra: isExtra ? 1 : 0, firstAt: at, lastAt: at });
  }

  private async add(cell: CoverageExportCell & { readonly mine: boolean }): Promise<void> {
    const { latitude, longitude, hits } = cell;
    await this.database.execute(
      `INSERT INTO coverage (cell_lat, cell_lon, mine, digi, hits, extra, sum_lat, sum_lon, first_at, last_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (cell_lat, cell_lon, mine, digi) DO UPDATE SET
         hits = hits + excluded.hits, extra = extra + excluded.extra,
         sum_lat = sum_lat + excluded.sum_lat, sum_lon = sum_lon + excluded.sum_lon,
         first_at = min(first_at, excluded.first_at), last_at = max(last_at, excluded.last_at)`,
      [
        coverageCellIndex(latitude),
        coverageCellIndex(longitude),
        toSqlBool(cell.mine),
        cell.digi.toUpperCase(),
        hits,
        cell.extra,
        latitude * hits,
        longitude * hits,
        cell.firstAt,
        cell.lastAt,
      ],
    );
  }

  /** The paths by which a logged packet has reached the station. */
  private async arrivalsOf(packetId: number): Promise<readonly (readonly PathEntry[])[]> {
    const rows = await this.database.query(
      `SELECT path, 0 AS copy FROM packets WHERE id = ? AND sent_by_us = 0
       UNION ALL SELECT path, id FROM packet_copies WHERE packet_id = ? ORDER BY copy`,
      [packetId, packetId],
    );
    return rows.map((row) => entriesOfPath(textOf(row.path)));
  }
}

/** The frames that the station's own digipeater repeated a moment ago, or that came back through it. */
class OwnRepeats {
  private readonly repeats = new Map<string, { readonly at: number; readonly entries: readonly PathEntry[] }>();

  /** The path with which the frame left the digipeater. */
  find(frame: Frame, at: number): readonly PathEntry[] | undefined {
    if (this.repeats.size === 0) return undefined;
    const key = dedupKey(frame);
    const repeat = this.repeats.get(key);
    if (repeat && at - repeat.at > OWN_REPEAT_WINDOW_MS) {
      this.repeats.delete(key);
      return undefined;
    }
    return repeat?.entries;
  }

  remember(frame: Frame, at: number): void {
    for (const [key, repeat] of this.repeats) if (at - repeat.at > OWN_REPEAT_WINDOW_MS) this.repeats.delete(key);
    const key = dedupKey(frame);
    if (!this.repeats.has(key)) this.repeats.set(key, { at, entries: entriesOfFrame(frame) });
  }
}

/** The position that a packet counts at: one the station gave of itself, exact enough, after a repeat on the air. */
function countedPosition(packet: Packet): Packet['position'] {
  const { position, type, frame } = packet;
  if (!position || type === 'object' || type === 'item' || position.ambiguity > MAX_AMBIGUITY) return undefined;
  if (!Number.isFinite(position.latitude) || !Number.isFinite(position.longitude)) return undefined;
  if (isWithoutFix(position)) return undefined;
  return repeatedOnAir(entriesOfFrame(frame)) ? position : undefined;
}

function repeatedBySelf(frame: Frame, identities: readonly Callsign[]): boolean {
  return isOwn(namedRepeater(entriesOfFrame(frame)), identities);
}

function isOwn(repeater: string | null, identities: readonly Callsign[]): boolean {
  return repeater !== null && identities.some((own) => formatCallsign(own).toUpperCase() === repeater.toUpperCase());
}

function conditionsOf(
  { scope, digi, since, bbox }: CoverageQuery,
  band: Band,
): { where: string; values: readonly SqlValue[] } {
  const conditions = ['cell_lat BETWEEN ? AND ?'];
  const values: SqlValue[] = [band.south, band.north];
  const require = (condition: string, ...bound: SqlValue[]) => {
    conditions.push(condition);
    values.push(...bound);
  };
  if (scope === 'mine') require('mine = 1');
  if (digi !== undefined) require('digi = ?', digi.toUpperCase());
  if (since !== undefined) require('last_at >= ?', since);
  if (bbox) {
    // A box whose west lies east of its east crosses the 180th meridian.
    const either = bbox.west > bbox.east ? 'OR' : 'AND';
    require(`(cell_lon >= ? ${either} cell_lon <= ?)`, coverageCellIndex(bbox.west), coverageCellIndex(bbox.east));
  }
  return { where: `WHERE ${conditions.join(' AND ')}`, values };
}

/**
 * The mean position of a cell to the centimetre, so that it reads back as the same number, and inside its cell: a
 * third of all APRS positions lie on the border of two, where the rounding of a sum would move the row to the other.
 */
function meanInCell(mean: number, cell: number): number {
  const step = 1e-7;
  const rounded = Number(mean.toFixed(7));
  const index = coverageCellIndex(rounded);
  if (index === cell) return rounded;
  const border = index < cell ? cell / COVERAGE_CELLS_PER_DEGREE + step : (cell + 1) / COVERAGE_CELLS_PER_DEGREE - step;
  return Number(border.toFixed(7));
}
