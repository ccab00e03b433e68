import { type Callsign, formatCallsign, isWithoutFix, type MapSymbol, type Packet, type Position } from '../../core';
import { MINUTE_MS } from '../../foundation/time/durations';
import { deleteInBatches } from '../batched-deletes';
import { slices } from '../slices';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import {
  addHeardOn,
  addHeardOnParams,
  fromSqlBool,
  heardOnFrom,
  LAST_HEARD,
  numberOf,
  numberOrNull,
  placeholders,
  queryNumber,
  queryOne,
  symbolOf,
  textOf,
  textOrNull,
  toSqlBool,
} from '../sql-values';
import { type CopyMeta, onInternet, type ProvenanceSummary, pathText, provenanceOf } from './packet-log';
import { stationKey } from './station-key';
import { hasMoved, thinned } from './track-geometry';

export interface Station {
  readonly callsign: string;
  readonly symbol: MapSymbol | null;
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
  readonly lastPositionAt: number | null;
  readonly packetCount: number;
  readonly heardRF: boolean;
  readonly heardInternet: boolean;
  readonly heardOn: readonly string[];
  readonly lastTocall: string | null;
  readonly lastPath: string | null;
  readonly pinned: boolean;
}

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
  readonly packetId: number | null;
}

interface StationListOptions {
  readonly since?: number;
  readonly search?: string;
  readonly withPositionOnly?: boolean;
  readonly weatherOnly?: boolean;
  readonly limit?: number;
  readonly offset?: number;
}

/** "rf" keeps the points that came over local radio, "is" those that came over the internet; any other text keeps all. */
export type TrackOrigin = string;

interface KnownStation {
  readonly links: number;
  readonly station: Station;
}

/** Row id, last heard, packets and links: enough to know whether the station has to be read again. */
type ListedStation = readonly [id: number, lastHeardAt: number, packetCount: number, links: number];

/** Digipeaters and gateways hardly ever hold a packet back for longer. */
const LATE_COPY_MS = 10 * MINUTE_MS;
const MAX_KNOWN_STATIONS = 50_000;
const STATIONS_PER_STATEMENT = 400;
const POINTS_PER_STEP = 50_000;
const TRACK_POINTS_PER_STEP = 5000;
const TRACK_POINTS_PER_STATION = 200;

/**
 * Whether a position of this time replaces the one that a station has. One that is newer than the last that was heard of
 * the station comes from a clock that was ahead.
 */
const MOVES = '(last_position_at IS NULL OR last_position_at <= ? OR last_position_at > last_heard_at)';

/** Points that are newer than the last that was heard of their station were dated by a clock that was ahead. */
function lastHeardOf(call: string, ssid: string): string {
  return `coalesce((SELECT last_heard_at FROM stations WHERE call = ${call} AND ssid = ${ssid}), ${Number.MAX_SAFE_INTEGER})`;
}
const LAST_HEARD_OF_WANTED = lastHeardOf('wanted.column1', 'wanted.column2');

const ADD_POINT_PROVENANCE = `UPDATE positions SET
  is_local_rf = max(coalesce(is_local_rf, 0), ?), on_internet = max(coalesce(on_internet, 0), ?)`;

/** Every station heard, with its present position, and the track that its positions left. */
export class StationStore {
  private readonly database: SqlDatabase;
  /** By row id, what `list` has read before. */
  private readonly known: Map<number, KnownStation>;

  constructor(database: SqlDatabase, known: Map<number, KnownStation> = new Map()) {
    this.database = database;
    this.known = known;
  }

  bound(transaction: SqlDatabase): StationStore {
    return new StationStore(transaction, this.known);
  }

  /** Takes in a packet. Objects and items say nothing about the station that sends them. */
  async apply(
    packet: Packet,
    meta: CopyMeta,
    packetId: number | null = null,
  ): Promise<{ readonly emergencyTransition: boolean }> {
    if (packet.type === 'object' || packet.type === 'item') return { emergencyTransition: false };
    await this.hear(packet, meta);
    if (!packet.position) return { emergencyTransition: false };
    const isEmergency = packet.micEStatus === 'Emergency';
    if (!isEmergency && (await this.addLateCopy(packet, packet.position, meta))) return { emergencyTransition: false };
    const emergencyTransition = isEmergency && (await this.isNewEmergency(packet.frame.source, meta.receivedAt));
    await this.move(packet, packet.position, meta, packetId);
    return { emergencyTransition };
  }

  /** A later copy of a packet came over another link. */
  async addProvenance(station: Callsign, meta: CopyMeta): Promise<void> {
    await this.database.execute(
      `UPDATE stations SET heard_rf = max(heard_rf, ?), heard_internet = max(heard_internet, ?),
        heard_on = ${addHeardOn('heard_on')}
       WHERE call = ? AND ssid = ?`,
      [
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
        ...addHeardOnParams(meta.transportId),
        station.call,
        station.ssid,
      ],
    );
  }

  /** A later copy of a packet came over another link. `packet` is one that tells where its station is. */
  async addPositionProvenance(packetId: number, meta: CopyMeta, packet?: Packet): Promise<void> {
    const { changes } = await this.database.execute(`${ADD_POINT_PROVENANCE} WHERE packet_id = ?`, [
      toSqlBool(meta.isLocalRF),
      toSqlBool(onInternet(meta)),
      packetId,
    ]);
    // What came late has no point of its own.
    if (changes === 0 && packet?.position) await this.addLateCopy(packet, packet.position, meta);
  }

  async get(callsign: string): Promise<Station | undefined> {
    const { call, ssid } = stationKey(callsign);
    const [found] = (await this.select('WHERE call = ? AND ssid = ?', [call, ssid])).values();
    return found?.station;
  }

  /** Every station with the same call. */
  async ssids(callsign: string): Promise<readonly Station[]> {
    const found = await this.select('WHERE call = ? ORDER BY ssid', [stationKey(callsign).call]);
    return [...found.values()].map(({ station }) => station);
  }

  /**
   * The stations that meet every condition given, last heard first. Screens ask for ten thousand several times a second
   * while a few of them change: only those are read again, and all others stay the same objects.
   */
  async list(options: StationListOptions = {}): Promise<readonly Station[]> {
    const conditions = ['last_heard_at >= ?'];
    const params: SqlValue[] = [options.since ?? 0];
    if (options.search) {
      conditions.push('call LIKE ?');
      params.push(`%${options.search.toUpperCase()}%`);
    }
    if (options.withPositionOnly) conditions.push('latitude IS NOT NULL');
    if (options.weatherOnly) conditions.push('is_weather = 1');
    const rest = `WHERE ${conditions.join(' AND ')} ORDER BY last_heard_at DESC LIMIT ? OFFSET ?`;
    params.push(options.limit ?? 500, options.offset ?? 0);

    const row = await queryOne(
      this.database,
      `SELECT json_group_array(json_array(id, last_heard_at, packet_count, ${linksOf('listed')})) AS list
       FROM (SELECT rowid AS id, * FROM stations ${rest}) listed`,
      params,
    );
    const listed: readonly ListedStation[] = JSON.parse(textOf(row?.list));
    const unchanged = listed.map((station) => this.unchanged(station));
    const changed = listed.flatMap(([id], index) => (unchanged[index] ? [] : id));
    const read = new Map<number, Station>();
    // After a start that is all of them. Where SQLite runs in the station's own thread, links have their turn in between.
    for (const ids of slices(changed, STATIONS_PER_STATEMENT)) {
      const found = await this.selectAndKeep('WHERE rowid IN (SELECT value FROM json_each(?))', [JSON.stringify(ids)]);
      for (const [id, { station }] of found) read.set(id, station);
    }
    return listed.flatMap(([id], index) => unchanged[index] ?? read.get(id) ?? []);
  }

  /** A station's newest positions, oldest first. */
  async track(
    callsign: string,
    options: { readonly since?: number; readonly limit?: number } = {},
  ): Promise<readonly TrackPoint[]> {
    const { call, ssid } = stationKey(callsign);
    const { since = 0, limit = 1000 } = options;
    const points: TrackPoint[] = [];
    const end = await queryNumber(this.database, `SELECT ${lastHeardOf('?', '?')}`, [call, ssid]);
    let before: readonly SqlValue[] = [end, Number.MAX_SAFE_INTEGER];
    // In steps: months of a vehicle that is always on its way would hold up the links.
    for (;;) {
      const rows = await this.database.query(
        `SELECT * FROM positions WHERE call = ? AND ssid = ? AND at >= ? AND (at, id) < (?, ?)
         ORDER BY at DESC, id DESC LIMIT ?`,
        [call, ssid, since, ...before, Math.min(TRACK_POINTS_PER_STEP, limit - points.length)],
      );
      points.push(...rows.map(trackPointOf));
      const last = rows.at(-1);
      if (!last || rows.length < TRACK_POINTS_PER_STEP) return points.reverse();
      before = [last.at!, last.id!];
    }
  }

  /** The tracks of those among the stations that moved. */
  async tracks(
    callsigns: readonly string[],
    options: { readonly since?: number; readonly maxPointsPerStation?: number; readonly origin?: TrackOrigin } = {},
  ): Promise<ReadonlyMap<string, readonly TrackPoint[]>> {
    const tracks = new Map<string, TrackPoint[]>();
    await this.eachSlice(callsigns, async (wanted, params) => {
      const rows = await this.database.query(
        `SELECT positions.* FROM ${wanted}
         CROSS JOIN positions ON positions.call = wanted.column1 AND positions.ssid = wanted.column2
         WHERE positions.at BETWEEN ? AND ${LAST_HEARD_OF_WANTED} ${originCondition(options.origin)}
         ORDER BY positions.call, positions.ssid, positions.at`,
        [...params, options.since ?? 0],
      );
      for (const row of rows) {
        const callsign = callsignOf(row);
        const track = tracks.get(callsign);
        if (track) track.push(trackPointOf(row));
        else tracks.set(callsign, [trackPointOf(row)]);
      }
    });
    const max = options.maxPointsPerStation ?? TRACK_POINTS_PER_STATION;
    return new Map(
      [...tracks].filter(([, track]) => hasMoved(track)).map(([call, track]) => [call, thinned(track, max)]),
    );
  }

  /** Where each station was last heard by way of one origin, for a view that shows nothing else. */
  async latestPositions(
    callsigns: readonly string[],
    origin: TrackOrigin,
    options: { readonly since?: number } = {},
  ): Promise<ReadonlyMap<string, TrackPoint>> {
    const latest = new Map<string, TrackPoint>();
    if (origin === 'all') return latest;
    await this.eachSlice(callsigns, async (wanted, params) => {
      const rows = await this.database.query(
        `SELECT latest.* FROM ${wanted} CROSS JOIN positions latest ON latest.id = (
          SELECT id FROM positions
          WHERE call = wanted.column1 AND ssid = wanted.column2
            AND at BETWEEN ? AND ${LAST_HEARD_OF_WANTED} ${originCondition(origin)}
          ORDER BY at DESC, id DESC LIMIT 1
        )`,
        [...params, options.since ?? 0],
      );
      for (const row of rows) latest.set(callsignOf(row), trackPointOf(row));
    });
    return latest;
  }

  count(): Promise<number> {
    return queryNumber(this.database, 'SELECT count(*) FROM stations');
  }

  async clear(): Promise<void> {
    this.known.clear();
    await this.database.execute('DELETE FROM positions');
    await this.database.execute('DELETE FROM stations');
  }

  /** Goes through the points in the order they came: no index finds the old ones of every station. */
  async pruneTracks(before: number): Promise<number> {
    const ends = await queryOne(
      this.database,
      'SELECT (SELECT min(id) FROM positions) AS first, (SELECT max(id) FROM positions) AS last',
    );
    let deleted = 0;
    for (let from = numberOf(ends?.first); from <= numberOf(ends?.last); from += POINTS_PER_STEP) {
      const step = [from, from + POINTS_PER_STEP - 1, before];
      deleted += await deleteInBatches(this.database, 'positions', 'id BETWEEN ? AND ? AND at < ?', step);
    }
    return deleted;
  }

  private unchanged([id, lastHeardAt, packetCount, links]: ListedStation): Station | undefined {
    const known = this.known.get(id);
    if (known?.links !== links) return undefined;
    const { station } = known;
    return station.lastHeardAt === lastHeardAt && station.packetCount === packetCount ? station : undefined;
  }

  private async selectAndKeep(rest: string, params: readonly SqlValue[]): Promise<ReadonlyMap<number, KnownStation>> {
    const found = await this.select(rest, params);
    // Stations that retention has removed are forgotten here with all others, now and then.
    if (this.known.size > MAX_KNOWN_STATIONS) this.known.clear();
    for (const [id, known] of found) this.known.set(id, known);
    return found;
  }

  /** Stations by row id, read as one text: that takes half the time that thousands of rows take one by one. */
  private async select(rest: string, params: readonly SqlValue[]): Promise<ReadonlyMap<number, KnownStation>> {
    const row = await queryOne(
      this.database,
      `SELECT json_group_array(json_array(id, ${linksOf('found')}, ${STATION_COLUMNS.join(', ')})) AS list
       FROM (SELECT rowid AS id, * FROM stations ${rest}) found`,
      params,
    );
    const rows: readonly (readonly [id: number, links: number, ...columns: SqlValue[]])[] = JSON.parse(
      textOf(row?.list),
    );
    return new Map(rows.map((row) => [row[0], { links: row[1], station: stationOf(row) }]));
  }

  /** What every packet tells of its station, whatever its type. */
  private async hear(packet: Packet, meta: CopyMeta): Promise<void> {
    const { source, destination, path } = packet.frame;
    // The destination of a Mic-E packet is half of its position, not the name of a program.
    const tocall = packet.micEStatus === undefined ? formatCallsign(destination) : null;
    await this.database.execute(
      `INSERT INTO stations (
        call, ssid, first_heard_at, last_heard_at, packet_count, heard_rf, heard_internet, heard_on,
        last_tocall, last_path, is_telemetry, status
      ) VALUES (?, ?, ?, ?, 1, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (call, ssid) DO UPDATE SET
        first_heard_at = min(first_heard_at, excluded.first_heard_at),
        last_heard_at = ${LAST_HEARD},
        packet_count = packet_count + 1,
        heard_rf = max(heard_rf, excluded.heard_rf),
        heard_internet = max(heard_internet, excluded.heard_internet),
        heard_on = ${addHeardOn('heard_on')},
        last_path = CASE WHEN excluded.last_tocall IS NULL AND excluded.last_path IS NULL
          THEN last_path ELSE excluded.last_path END,
        last_tocall = coalesce(excluded.last_tocall, last_tocall),
        is_telemetry = max(is_telemetry, excluded.is_telemetry),
        status = coalesce(excluded.status, status)`,
      [
        source.call,
        source.ssid,
        meta.receivedAt,
        meta.receivedAt,
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
        meta.transportId || null,
        tocall,
        path.map((hop) => formatCallsign(hop)).join(',') || null,
        toSqlBool(packet.telemetry !== undefined),
        packet.status || null,
        toSqlBool(!meta.fromCapture),
        ...addHeardOnParams(meta.transportId),
      ],
    );
  }

  /**
   * The position replaces the present one unless it is older; the track gets it either way. Without a fix, a station stays
   * where it was and has only the rest of the report.
   */
  private async move(packet: Packet, position: Position, meta: CopyMeta, packetId: number | null): Promise<void> {
    const { call, ssid } = packet.frame.source;
    const { latitude, longitude, ambiguity, symbol } = position;
    const { course = null, speed = null, altitude = null } = packet.courseSpeed ?? {};
    const hasFix = !isWithoutFix(position);
    const place = `, latitude = ?, longitude = ?, ambiguity = ?, course = ?, speed = ?, altitude = ?,
      last_position_at = ?`;
    await this.database.execute(
      `UPDATE stations SET symbol_table = ?, symbol_code = ?, comment = ?, mic_e_status = ?, is_weather = ?
        ${hasFix ? place : ''}
       WHERE call = ? AND ssid = ? AND ${MOVES}`,
      [
        symbol.table,
        symbol.code,
        packet.comment || null,
        packet.micEStatus ?? null,
        toSqlBool(packet.type === 'weather'),
        ...(hasFix ? [latitude, longitude, ambiguity, course, speed, altitude, meta.receivedAt] : []),
        call,
        ssid,
        meta.receivedAt,
      ],
    );
    if (!hasFix) return;
    await this.database.execute(
      `INSERT INTO positions (
        call, ssid, at, latitude, longitude, course, speed, altitude, ambiguity, reported_at, packet_id,
        is_local_rf, on_internet
      ) VALUES (${placeholders(13)})`,
      [
        call,
        ssid,
        meta.receivedAt,
        latitude,
        longitude,
        course,
        speed,
        altitude,
        ambiguity,
        packet.timestamp ?? null,
        packetId,
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
      ],
    );
  }

  /**
   * Whether the report is from before the station went on, and was held back on its way: the same one came before, and
   * since then others from elsewhere, the last of them not by this way and link. One way keeps them in order, so what it
   * brings after that one is newer. The point in the track gets the link that the late copy came over.
   * What the station sends itself is of now, and recordings may be played as often as somebody likes.
   */
  private async addLateCopy(packet: Packet, position: Position, meta: CopyMeta): Promise<boolean> {
    const { call, ssid } = packet.frame.source;
    const { course = null, speed = null, altitude = null } = packet.courseSpeed ?? {};
    if (!speed || meta.sentByUs || meta.fromCapture) return false;
    const { changes } = await this.database.execute(
      `${ADD_POINT_PROVENANCE} WHERE id = (
        SELECT id FROM positions
        WHERE call = ? AND ssid = ? AND at BETWEEN ? AND ? AND latitude = ? AND longitude = ?
          AND speed = ? AND course IS ? AND altitude IS ? AND reported_at IS ?
        ORDER BY at DESC LIMIT 1
       ) AND 0 = (
        SELECT EXISTS (
          SELECT path, igate, transport_id FROM packets WHERE id = later.packet_id
          UNION ALL SELECT path, igate, transport_id FROM packet_copies WHERE packet_id = later.packet_id
          INTERSECT SELECT ?, ?, ?
        )
        FROM positions later
        WHERE later.call = positions.call AND later.ssid = positions.ssid AND later.at > positions.at AND later.at <= ?
          AND (later.latitude, later.longitude) <> (positions.latitude, positions.longitude)
        ORDER BY later.at DESC LIMIT 1
       )`,
      [
        toSqlBool(meta.isLocalRF),
        toSqlBool(onInternet(meta)),
        call,
        ssid,
        meta.receivedAt - LATE_COPY_MS,
        meta.receivedAt,
        position.latitude,
        position.longitude,
        speed,
        course,
        altitude,
        packet.timestamp ?? null,
        pathText(packet.frame),
        meta.igate ?? null,
        meta.transportId,
        meta.receivedAt,
      ],
    );
    return changes > 0;
  }

  private async isNewEmergency(station: Callsign, at: number): Promise<boolean> {
    const row = await queryOne(
      this.database,
      `SELECT mic_e_status FROM stations WHERE call = ? AND ssid = ? AND ${MOVES}`,
      [station.call, station.ssid, at],
    );
    return row !== undefined && row.mic_e_status !== 'Emergency';
  }

  /** Hands on the stations in slices, as a table "wanted" that a statement can join. */
  private async eachSlice(
    callsigns: readonly string[],
    query: (wanted: string, params: readonly SqlValue[]) => Promise<void>,
  ): Promise<void> {
    const keys = [...new Map(callsigns.map(stationKey).map((key) => [formatCallsign(key), key])).values()];
    for (const slice of slices(keys, STATIONS_PER_STATEMENT)) {
      await query(
        `(VALUES ${slice.map(() => '(?, ?)').join(', ')}) AS wanted`,
        slice.flatMap(({ call, ssid }) => [call, ssid]),
      );
    }
  }
}

export function stationProvenance(station: Pick<Station, 'heardRF' | 'heardInternet'>): ProvenanceSummary {
  return provenanceOf(station.heardRF, station.heardInternet);
}

/** What `stationOf` takes, in its order, after the row id and the links. */
const STATION_COLUMNS = [
  'call',
  'ssid',
  'symbol_table',
  'symbol_code',
  'latitude',
  'longitude',
  'ambiguity',
  'course',
  'speed',
  'altitude',
  'comment',
  'status',
  'mic_e_status',
  'is_weather',
  'is_telemetry',
  'first_heard_at',
  'last_heard_at',
  'last_position_at',
  'packet_count',
  'heard_rf',
  'heard_internet',
  'heard_on',
  'last_tocall',
  'last_path',
  isPinned('found'),
];

/** A number that changes with everything that can happen to a station without a packet from it. */
function linksOf(table: string): string {
  return `heard_rf + 2 * heard_internet + 4 * ${isPinned(table)} + 8 * length(coalesce(heard_on, ''))`;
}

function isPinned(table: string): string {
  return `EXISTS (SELECT 1 FROM pinned WHERE pinned.call = ${table}.call AND pinned.ssid = ${table}.ssid)`;
}

function originCondition(origin: TrackOrigin | undefined): string {
  if (origin === 'rf') return 'AND is_local_rf = 1';
  return origin === 'is' ? 'AND on_internet = 1' : '';
}

function stationOf([
  ,
  ,
  call,
  ssid,
  symbolTable,
  symbolCode,
  latitude,
  longitude,
  ambiguity,
  course,
  speed,
  altitude,
  comment,
  status,
  micEStatus,
  isWeather,
  isTelemetry,
  firstHeardAt,
  lastHeardAt,
  lastPositionAt,
  packetCount,
  heardRF,
  heardInternet,
  heardOn,
  lastTocall,
  lastPath,
  pinned,
]: readonly SqlValue[]): Station {
  return {
    callsign: formatCallsign({ call: textOf(call), ssid: numberOf(ssid) }),
    symbol: symbolOf(symbolTable, symbolCode),
    latitude: numberOrNull(latitude),
    longitude: numberOrNull(longitude),
    ambiguity: numberOrNull(ambiguity),
    course: numberOrNull(course),
    speed: numberOrNull(speed),
    altitude: numberOrNull(altitude),
    comment: textOrNull(comment),
    status: textOrNull(status),
    micEStatus: textOrNull(micEStatus),
    isWeather: fromSqlBool(isWeather),
    isTelemetry: fromSqlBool(isTelemetry),
    firstHeardAt: numberOf(firstHeardAt),
    lastHeardAt: numberOf(lastHeardAt),
    lastPositionAt: numberOrNull(lastPositionAt),
    packetCount: numberOf(packetCount),
    heardRF: fromSqlBool(heardRF),
    heardInternet: fromSqlBool(heardInternet),
    heardOn: heardOnFrom(heardOn),
    lastTocall: textOrNull(lastTocall),
    lastPath: textOrNull(lastPath),
    pinned: fromSqlBool(pinned),
  };
}

function trackPointOf(row: SqlRow): TrackPoint {
  return {
    at: numberOf(row.at),
    latitude: numberOf(row.latitude),
    longitude: numberOf(row.longitude),
    course: numberOrNull(row.course),
    speed: numberOrNull(row.speed),
    altitude: numberOrNull(row.altitude),
    ambiguity: numberOrNull(row.ambiguity),
    reportedAt: numberOrNull(row.reported_at),
    packetId: numberOrNull(row.packet_id),
  };
}

function callsignOf(row: SqlRow): string {
  return formatCallsign({ call: textOf(row.call), ssid: numberOf(row.ssid) });
}
