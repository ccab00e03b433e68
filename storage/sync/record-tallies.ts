import { DAY_MS, MINUTE_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';
import { deleteInBatches } from '../batched-deletes';
import { COVERAGE_LAT_OFFSET, COVERAGE_LON_OFFSET } from '../heard/coverage-store';
import type { SqlDatabase, SqlValue } from '../sql';
import { queryOne, textOf } from '../sql-values';
import type { RosterKind } from '../statistics/stats-metrics';
import type { AppliedRecord, ReceivedRecord, RecordRules } from './record-apply';
import { RecordLedger } from './record-ledger';

/*
 * Coverage and statistics, as each device counted them. What other devices publish stays apart from what this one
 * counted, under the id of the device, and this device's own records are never applied here.
 */

/** Cells along one side of the tile that one coverage record holds; the schema's triggers name the same tiles. */
export const TILE_CELLS = 200;

const CELL_COLUMNS = 'cell_lat, cell_lon, mine, digi, hits, extra, sum_lat, sum_lon, first_at, last_at';
type Cell = readonly [
  lat: number,
  lon: number,
  mine: 0 | 1,
  digi: string,
  hits: number,
  extra: number,
  sumLat: number,
  sumLon: number,
  firstAt: number,
  lastAt: number,
];

export function coverageRules(database: SqlDatabase, installId: () => string): RecordRules {
  return {
    async currentValue(localKey) {
      const tile = tileOf(localKey);
      if (!tile) return null;
      const rows = await database.query(
        `SELECT ${CELL_COLUMNS} FROM coverage
         WHERE ${IN_TILE} ORDER BY cell_lat, cell_lon, mine, digi`,
        tile,
      );
      const columns = CELL_COLUMNS.split(', ');
      return rows.length === 0 ? null : rows.map((row) => columns.map((column) => row[column]));
    },

    async apply({ key, value }) {
      const { device, piece } = publishedBy(key);
      const tile = tileOf(piece);
      if (device === installId() || !tile || !Array.isArray(value)) return null;
      const cells = value.filter((cell) => isCellIn(tile, cell));
      await database.transaction(async (transaction) => {
        await clearRemoteTile(transaction, device, tile);
        for (const [lat, lon, mine, digi, ...counts] of cells) {
          await transaction.execute(
            `INSERT OR REPLACE INTO coverage_remote (device, ${CELL_COLUMNS}) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
            [device, lat, lon, mine, digi.toUpperCase(), ...counts],
          );
        }
      });
      return { changed: true };
    },

    async remove({ key }) {
      const { device, piece } = publishedBy(key);
      const tile = tileOf(piece);
      return device !== installId() && tile !== null && clearRemoteTile(database, device, tile);
    },
  };
}

const IN_TILE = 'cell_lat BETWEEN ? AND ? AND cell_lon BETWEEN ? AND ?';
type Tile = readonly [south: number, north: number, west: number, east: number];

/** The cells of a tile, from the tile's key. */
function tileOf(key: string): Tile | null {
  const [, lat, lon] = /^(\d+)\/(\d+)$/.exec(key) ?? [];
  if (lat === undefined || lon === undefined) return null;
  const south = Number(lat) * TILE_CELLS - COVERAGE_LAT_OFFSET;
  const west = Number(lon) * TILE_CELLS - COVERAGE_LON_OFFSET;
  return [south, south + TILE_CELLS - 1, west, west + TILE_CELLS - 1];
}

function isCellIn([south, north, west, east]: Tile, value: unknown): value is Cell {
  if (!Array.isArray(value) || value.length !== 10) return false;
  const [lat, lon, mine, digi, hits, extra, sumLat, sumLon, firstAt, lastAt] = value as unknown[];
  return (
    isWhole(lat, south, north) &&
    isWhole(lon, west, east) &&
    (mine === 0 || mine === 1) &&
    typeof digi === 'string' &&
    isWhole(hits, 1) &&
    isWhole(extra, 0) &&
    Number.isFinite(sumLat) &&
    Number.isFinite(sumLon) &&
    isWhole(firstAt) &&
    isWhole(lastAt)
  );
}

async function clearRemoteTile(database: SqlDatabase, device: string, tile: Tile): Promise<boolean> {
  const { changes } = await database.execute(`DELETE FROM coverage_remote WHERE device = ? AND ${IN_TILE}`, [
    device,
    ...tile,
  ]);
  return changes > 0;
}

const ROSTER_KINDS: readonly string[] = ['heard', 'heard-rf', 'carried'] satisfies RosterKind[];
/** A roster is cut into records by the first characters of its calls. */
const PREFIX_LENGTH = 3;
const MAX_CALL_LENGTH = 12;
const CALLS_PER_STEP = 5000;
const LAST_CHARACTER = '\u{10ffff}';
const METRIC_NAME = /^[A-Za-z][A-Za-z0-9]{0,39}$/;

/** One device's numbers of one day, or the part of one of its rosters whose calls begin alike. */
type Piece = { readonly day: string } | RosterPiece;
interface RosterPiece {
  readonly kind: string;
  readonly prefix: string;
}

/**
 * The daily numbers and rosters. They change all the time and have no triggers: each round finds out what changed by
 * a fingerprint of each piece, which moves once a day for a station that is heard again and again.
 */
export class StatsRecords implements RecordRules {
  private readonly database: SqlDatabase;
  private readonly installId: () => string;
  private fingerprints: ReadonlyMap<string, string> = new Map();

  constructor(database: SqlDatabase, installId: () => string) {
    this.database = database;
    this.installId = installId;
  }

  fingerprintOf(localKey: string): string | undefined {
    return this.fingerprints.get(localKey);
  }

  /** Notes the pieces of this device that differ from what was last sent, or all of them. */
  async markStats(database: SqlDatabase, options: { readonly all?: boolean } = {}): Promise<void> {
    const device = this.installId();
    this.fingerprints = await fingerprintsOf(database, device);
    const sent = new Map<string, string>();
    if (!options.all) {
      const rows = await database.query(
        `SELECT local_key, hash FROM sync_records WHERE collection = 'stats' AND substr(key, 1, ?) = ?`,
        [device.length + 1, `${device}/`],
      );
      for (const row of rows) sent.set(textOf(row.local_key), textOf(row.hash));
    }
    const changed = [...this.fingerprints].filter(([piece, fingerprint]) => sent.get(piece) !== fingerprint);
    if (changed.length === 0) return;
    await database.transaction(async (transaction) => {
      const ledger = new RecordLedger(transaction);
      for (const [piece] of changed) await ledger.mark('stats', piece);
    });
  }

  async currentValue(localKey: string): Promise<object | null> {
    const piece = pieceOf(localKey);
    if (!piece) return null;
    const device = this.installId();
    if ('day' in piece) {
      const rows = await this.database.query(
        'SELECT metric, value FROM stats_days WHERE device = ? AND day = ? ORDER BY metric',
        [device, piece.day],
      );
      return rows.length === 0 ? null : { m: Object.fromEntries(rows.map((row) => [row.metric, row.value])) };
    }
    const rows = await this.database.query(
      `SELECT call, first_at, last_at, max_m FROM stats_calls WHERE ${IN_ROSTER_PIECE} ORDER BY call`,
      rosterPiece(device, piece),
    );
    return rows.length === 0 ? null : rows.map((row) => [row.call, row.first_at, row.last_at, row.max_m]);
  }

  async apply({ key, value }: ReceivedRecord): Promise<AppliedRecord | null> {
    const { device, piece: pieceKey } = publishedBy(key);
    const piece = pieceOf(pieceKey);
    if (device === this.installId() || !piece) return null;
    await this.database.transaction(async (transaction) => {
      await clearRemoteStatsPiece(transaction, device, piece);
      if ('day' in piece) {
        for (const [metric, sum] of Object.entries(value.m ?? {})) {
          if (!METRIC_NAME.test(metric) || !isNumber(sum)) continue;
          await transaction.execute(
            'INSERT OR REPLACE INTO stats_days (device, day, metric, value) VALUES (?, ?, ?, ?)',
            [device, piece.day, metric, sum],
          );
        }
        return;
      }
      for (const entry of Array.isArray(value) ? value : []) {
        if (!isRosterEntry(entry) || entry[0].slice(0, PREFIX_LENGTH) !== piece.prefix) continue;
        const [call, firstAt, lastAt, maxM] = entry;
        await transaction.execute(
          `INSERT OR REPLACE INTO stats_calls (device, kind, call, first_at, last_at, count, max_m)
           VALUES (?, ?, ?, ?, ?, 1, ?)`,
          [device, piece.kind, call, firstAt, lastAt, maxM],
        );
      }
    });
    return { changed: true };
  }

  async remove({ key }: { readonly key: string }): Promise<boolean> {
    const { device, piece: pieceKey } = publishedBy(key);
    const piece = pieceOf(pieceKey);
    return device !== this.installId() && piece !== null && clearRemoteStatsPiece(this.database, device, piece);
  }
}

/** Counts and sums instead of whole values tell what changed. */
async function fingerprintsOf(database: SqlDatabase, device: string): Promise<ReadonlyMap<string, string>> {
  const days = await database.query(
    `SELECT 'd/' || day AS piece, count(*) || ':' || sum(value) AS fingerprint
     FROM stats_days WHERE device = ? GROUP BY day`,
    [device],
  );
  const fingerprints = new Map(days.map((row) => [textOf(row.piece), textOf(row.fingerprint)]));
  const offsetMs = -new Date(timeOfDay()).getTimezoneOffset() * MINUTE_MS;
  for (const kind of ROSTER_KINDS) {
    // Some hundred thousand callsigns come together in a year. Summed at once, they would hold up the links.
    for (let after: string | null = ''; after !== null; ) {
      const end = await endOfStep(database, device, kind, after);
      const rows = await database.query(
        `SELECT substr(call, 1, ${PREFIX_LENGTH}) AS prefix,
           count(*) || ':' || sum(first_at) || ':' || sum((last_at + CAST(? AS INTEGER)) / ${DAY_MS}) || ':' ||
           CAST(round(sum(coalesce(max_m, 0))) AS INTEGER) AS fingerprint
         FROM stats_calls WHERE device = ? AND kind = ? AND call > ? ${end === null ? '' : 'AND call < ?'}
         GROUP BY prefix`,
        [offsetMs, device, kind, after, ...(end === null ? [] : [end])],
      );
      for (const row of rows) fingerprints.set(`r/${kind}/${row.prefix}`, textOf(row.fingerprint));
      after = end;
    }
  }
  return fingerprints;
}

/** Comes after the callsigns that are summed in one step, all of whose pieces are whole; null when that is the last. */
async function endOfStep(database: SqlDatabase, device: string, kind: string, after: string): Promise<string | null> {
  const row = await queryOne(
    database,
    `SELECT substr(call, 1, ${PREFIX_LENGTH}) AS prefix FROM stats_calls WHERE device = ? AND kind = ? AND call > ?
     ORDER BY call LIMIT 1 OFFSET ${CALLS_PER_STEP}`,
    [device, kind, after],
  );
  return row ? textOf(row.prefix) + LAST_CHARACTER : null;
}

/** The index leads to the callsigns that begin alike; those that are no longer than the prefix are a piece of their own. */
const IN_ROSTER_PIECE = `device = ? AND kind = ? AND call >= ? AND call < ? AND substr(call, 1, ${PREFIX_LENGTH}) = ?`;

function rosterPiece(device: string, { kind, prefix }: RosterPiece): readonly SqlValue[] {
  return [device, kind, prefix, prefix + LAST_CHARACTER, prefix];
}

function pieceOf(key: string): Piece | null {
  const [, day] = /^d\/(\d{4}-\d{2}-\d{2})$/.exec(key) ?? [];
  if (day !== undefined) return { day };
  const [, kind, prefix] = /^r\/([a-z-]+)\/(.{1,3})$/.exec(key) ?? [];
  if (kind === undefined || prefix === undefined || !ROSTER_KINDS.includes(kind)) return null;
  return { kind, prefix };
}

async function clearRemoteStatsPiece(database: SqlDatabase, device: string, piece: Piece): Promise<boolean> {
  const { changes } =
    'day' in piece
      ? await database.execute('DELETE FROM stats_days WHERE device = ? AND day = ?', [device, piece.day])
      : await database.execute(`DELETE FROM stats_calls WHERE ${IN_ROSTER_PIECE}`, rosterPiece(device, piece));
  return changes > 0;
}

function isRosterEntry(value: unknown): value is [string, number, number, number | null] {
  if (!Array.isArray(value) || value.length !== 4) return false;
  const [call, firstAt, lastAt, maxM] = value as unknown[];
  const isCall = typeof call === 'string' && call.length <= MAX_CALL_LENGTH;
  return isCall && isWhole(firstAt) && isWhole(lastAt) && (maxM === null || isNumber(maxM));
}

/** Deletes what the user's other devices counted. */
export async function clearOtherDevices(
  database: SqlDatabase,
  collection: 'coverage' | 'stats',
  installId: string,
): Promise<void> {
  if (collection === 'coverage') {
    await database.execute('DELETE FROM coverage_remote');
    return;
  }
  await deleteInBatches(database, 'stats_days', 'device <> ?', [installId]);
  await deleteInBatches(database, 'stats_calls', 'device <> ?', [installId]);
}

/** The device that published a record, and the key that it gave the thing. */
function publishedBy(recordKey: string): { readonly device: string; readonly piece: string } {
  const slash = recordKey.indexOf('/');
  // Without a device the rest is no key of a tile or piece either.
  return slash > 0
    ? { device: recordKey.slice(0, slash), piece: recordKey.slice(slash + 1) }
    : { device: '', piece: '' };
}

function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

function isWhole(value: unknown, from = Number.MIN_SAFE_INTEGER, to = Number.MAX_SAFE_INTEGER): value is number {
  return Number.isSafeInteger(value) && (value as number) >= from && (value as number) <= to;
}
