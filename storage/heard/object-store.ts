/*
 * Keeps one row for each object or item name in the `objects` table, however many stations report
 * under that name. A report first adds to the row's counters and reception flags, or creates the
 * row, and then overwrites the descriptive columns if no newer report is known. The second step
 * relies on the first, which has already made the row and brought its last time up to date.
 * Further copies of a report touch nothing but the flags and links, so that they don't count
 * twice. Reading turns the rows back into typed values.
 */
import { formatCallsign, type MapSymbol, type Packet } from '../../core';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import {
  addHeardOn,
  addHeardOnParams,
  fromSqlBool,
  heardOnFrom,
  LAST_HEARD,
  numberOf,
  numberOrNull,
  queryOne,
  symbolOf,
  textOf,
  textOrNull,
  toSqlBool,
} from '../sql-values';
import { type CopyMeta, onInternet } from './packet-log';

/** An object or item: both are known by name alone. */
export interface AprsObject {
  /**
   * Stored trimmed, and the key on which reports of different owners meet: the latest one's sender
   * becomes the owner.
   */
  readonly name: string;
  readonly owner: string;
  readonly symbol: MapSymbol | null;
  /**
   * Null until a report with a position comes. A later report without one leaves the last known
   * position in place.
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
  readonly heardRF: boolean;
  readonly heardInternet: boolean;
  readonly heardOn: readonly string[];
}

interface ObjectListOptions {
  /**
   * Counts as true when left out, so objects that were reported as ended have to be asked for with
   * `false`.
   */
  readonly liveOnly?: boolean;
  readonly since?: number;
  readonly limit?: number;
}

/** What stations report that have no radio of their own, under the names they gave it. */
export class ObjectStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /**
   * The same operations on a transaction, so that they take effect together with the caller's
   * other writes.
   */
  bound(transaction: SqlDatabase): ObjectStore {
    return new ObjectStore(transaction);
  }

  /** Takes in a report. One that is older than the newest known only counts. */
  async apply(packet: Packet, meta: CopyMeta): Promise<void> {
    const name = objectName(packet);
    if (name === null) return;
    const { call, ssid } = packet.frame.source;
    // Only an explicit `false` ends an object; a report that says nothing about it counts as live.
    const live = toSqlBool(packet.live !== false);
    // On a conflict the owner and the live state stay as they are, because this statement can't
    // tell whether the report is the newest. The first nine values fill the new row, the rest the
    // placeholders within the update's expressions, so their order must follow that of the SQL
    // text.
    await this.database.execute(
      `INSERT INTO objects (
        name, owner_call, owner_ssid, live, first_heard_at, last_heard_at, packet_count, heard_rf, heard_internet, heard_on
      ) VALUES (?, ?, ?, ?, ?, ?, 1, ?, ?, ?)
      ON CONFLICT (name) DO UPDATE SET
        first_heard_at = min(first_heard_at, excluded.first_heard_at),
        last_heard_at = ${LAST_HEARD},
        packet_count = packet_count + 1,
        heard_rf = max(heard_rf, excluded.heard_rf),
        heard_internet = max(heard_internet, excluded.heard_internet),
        heard_on = ${addHeardOn('heard_on')}`,
      [
        name,
        call,
        ssid,
        live,
        meta.receivedAt,
        meta.receivedAt,
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
        meta.transportId || null,
        toSqlBool(!meta.fromCapture),
        ...addHeardOnParams(meta.transportId),
      ],
    );

    // Course and speed are written even when the report has none: an object that has stopped must
    // not keep its old movement.
    const changes = new Map<string, SqlValue>([
      ['owner_call', call],
      ['owner_ssid', ssid],
      ['live', live],
      ['course', packet.courseSpeed?.course ?? null],
      ['speed', packet.courseSpeed?.speed ?? null],
    ]);
    // The five columns change together, so that a symbol or ambiguity never stands beside the
    // coordinates of another report.
    if (packet.position) {
      changes.set('symbol_table', packet.position.symbol.table);
      changes.set('symbol_code', packet.position.symbol.code);
      changes.set('latitude', packet.position.latitude);
      changes.set('longitude', packet.position.longitude);
      changes.set('ambiguity', packet.position.ambiguity);
    }
    // A missing comment keeps the old one, while an empty one clears it to null.
    if (packet.comment !== undefined) changes.set('comment', packet.comment || null);
    // The row's last time already takes this report into account, hence `<=` and not `<`. Where it
    // stands at 200, a report received at 100 changes nothing here. Keys and values of the map
    // come in the same order, which pairs each column with its value.
    await this.database.execute(
      `UPDATE objects SET ${[...changes.keys()].map((column) => `${column} = ?`).join(', ')}
       WHERE name = ? AND last_heard_at <= ?`,
      [...changes.values(), name, meta.receivedAt],
    );
  }

  /** A later copy of a report came over another link. */
  async addProvenance(packet: Packet, meta: CopyMeta): Promise<void> {
    // The flags are 0 or 1, so `max` can set them but never take them back. For a name that isn't
    // stored, the update finds no row and nothing is created.
    const name = objectName(packet);
    if (name === null) return;
    await this.database.execute(
      `UPDATE objects SET heard_rf = max(heard_rf, ?), heard_internet = max(heard_internet, ?),
        heard_on = ${addHeardOn('heard_on')}
       WHERE name = ?`,
      [toSqlBool(meta.isLocalRF), toSqlBool(onInternet(meta)), ...addHeardOnParams(meta.transportId), name],
    );
  }

  async get(name: string): Promise<AprsObject | undefined> {
    const row = await queryOne(this.database, 'SELECT * FROM objects WHERE name = ?', [name.trim()]);
    return row && objectOf(row);
  }

  async list(options: ObjectListOptions = {}): Promise<readonly AprsObject[]> {
    // Ended objects are left out unless asked for, and the limit applies after that filter.
    const { liveOnly = true, since = 0, limit = 200 } = options;
    const rows = await this.database.query(
      `SELECT * FROM objects WHERE last_heard_at >= ? ${liveOnly ? 'AND live = 1' : ''}
       ORDER BY last_heard_at DESC LIMIT ?`,
      [since, limit],
    );
    return rows.map(objectOf);
  }

  async clear(): Promise<void> {
    await this.database.execute('DELETE FROM objects');
  }
}

/**
 * Null for packets of other types and for names that are blank once trimmed; callers then leave
 * the table alone.
 */
function objectName(packet: Packet): string | null {
  return packet.type === 'object' || packet.type === 'item' ? packet.name?.trim() || null : null;
}

function objectOf(row: SqlRow): AprsObject {
  return {
    name: textOf(row.name),
    owner: formatCallsign({ call: textOf(row.owner_call), ssid: numberOf(row.owner_ssid) }),
    symbol: symbolOf(row.symbol_table, row.symbol_code),
    latitude: numberOrNull(row.latitude),
    longitude: numberOrNull(row.longitude),
    ambiguity: numberOrNull(row.ambiguity),
    course: numberOrNull(row.course),
    speed: numberOrNull(row.speed),
    comment: textOrNull(row.comment),
    live: fromSqlBool(row.live),
    firstHeardAt: numberOf(row.first_heard_at),
    lastHeardAt: numberOf(row.last_heard_at),
    packetCount: numberOf(row.packet_count),
    heardRF: fromSqlBool(row.heard_rf),
    heardInternet: fromSqlBool(row.heard_internet),
    heardOn: heardOnFrom(row.heard_on),
  };
}
