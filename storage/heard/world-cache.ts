/*
 * Caches the answers of a world-wide map feed in three tables: tiles, the points in them, and
 * station details with their weather. A tile is replaced as a whole, while a "touch" merely renews
 * the times of content that is still current. The same station may be stored under several tiles,
 * so the queries across tiles reduce the copies to the latest report. Reading tiles or a detail
 * also writes `used_at`, which `prune` relies on to decide what goes first. Points are packed
 * through SQLite's JSON functions until one turns out to be missing, and then row by row.
 */
import { asError } from '../../foundation/as-error';
import { deleteInBatches } from '../batched-deletes';
import { slices } from '../slices';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import {
  fromSqlBool,
  listOf,
  numberOf,
  numberOrNull,
  placeholders,
  queryNumber,
  queryOne,
  textOf,
  textOrNull,
  toSqlBool,
} from '../sql-values';

/** A tile of the world feed: its zoom level, column and row. */
export interface WorldTileAddress {
  readonly z: number;
  readonly x: number;
  readonly y: number;
}

/**
 * A point is stored once per tile that lists it, so `id` is unique within a tile but not in the
 * table.
 */
export interface WorldPoint {
  readonly id: string;
  readonly latitude: number;
  readonly longitude: number;
  /** The APRS symbol's two characters. */
  readonly symbol: string | null;
  /**
   * In milliseconds. Decides which copy of a station wins and when `prune` drops the point.
   */
  readonly reportedAt: number;
  readonly object: boolean;
}

/**
 * Has no id and no row of its own: a tile's clusters are kept as one JSON text in the tile's row.
 */
export interface WorldCluster {
  readonly latitude: number;
  readonly longitude: number;
  readonly count: number;
}

export interface WorldTile extends WorldTileAddress {
  /** When the server last answered for the tile, also with word that the stored content is still current. */
  readonly fetchedAt: number;
  readonly etag: string | null;
  readonly points: readonly WorldPoint[];
  readonly clusters: readonly WorldCluster[];
}

export interface WorldDetailEntry {
  readonly id: string;
  readonly body: string;
  /**
   * Sets the age at which `prune` drops the entry. `fetchedAt` tells when the server last answered
   * and has no part in that.
   */
  readonly heardAt: number;
  readonly fetchedAt: number;
  readonly etag: string | null;
  /**
   * This and the two fields below stay null until `putWeather` finds the entry.
   */
  readonly weather: string | null;
  readonly weatherFetchedAt: number | null;
  readonly weatherEtag: string | null;
}

/**
 * `pointsIn` counts the western and northern edges as inside and the eastern and southern ones as
 * outside, so areas side by side share no point. `west` must be less than `east`, or nothing
 * matches.
 */
export interface WorldBounds {
  readonly west: number;
  readonly east: number;
  readonly south: number;
  readonly north: number;
}

/**
 * Points may be 24 hours old and details 48. `maxPoints` counts stored rows, so a station in three
 * tiles counts three times.
 */
export const WORLD_LIMITS = {
  pointMaxAgeMs: 86_400_000,
  detailMaxAgeMs: 172_800_000,
  maxPoints: 100_000,
  maxDetails: 500,
};
type WorldLimits = Readonly<typeof WORLD_LIMITS>;

/** SQLite takes at most 999 values per statement in old builds, and a tile is asked for with three. */
const TILES_PER_QUERY = 300;
/**
 * Ids take one value each, which stays below the same limit of 999.
 */
const IDS_PER_QUERY = 500;
/**
 * A row takes nine values, three for the tile and six for the point: 900 per statement.
 */
const POINTS_PER_INSERT = 100;

/**
 * `packPoint`, `unpackPoint` and the inserts depend on this order. A new column has to be added to
 * them too, and to the nine placeholders in `insertPoints`.
 */
const POINT_COLUMNS = 'id, lat, lon, symbol, reported_at, object';

/** What the back-end's world-wide feed last answered, so that the map has something to show without the network. */
export class WorldCache {
  private readonly database: SqlDatabase;
  /**
   * A tile's points move as one JSON text, which saves a row per point on every map movement. Some builds of SQLite
   * lack the functions for it; the first refusal settles that for good.
   */
  private json = true;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /** The tiles that are here, in any order. */
  async tiles(addresses: readonly WorldTileAddress[], now: number): Promise<WorldTile[]> {
    const found: WorldTile[] = [];
    for (const asked of slices(addresses, TILES_PER_QUERY)) {
      // The same condition serves the tiles, their points and the update, so all three speak of
      // the same addresses. A full slice binds 900 values, and the update one more.
      const condition = `(z, x, y) IN (VALUES ${asked.map(() => '(?, ?, ?)').join(', ')})`;
      const values = asked.flatMap(({ z, x, y }) => [z, x, y]);
      const rows = await this.database.query(
        `SELECT z, x, y, fetched_at, etag, clusters FROM world_tiles WHERE ${condition}`,
        values,
      );
      // With no tile found, there are no points to read and nothing to mark as used.
      if (rows.length === 0) continue;
      const points = await this.pointsByTile(condition, values);
      // Marks the tiles as used, so that `prune` takes others first. `now` is bound before the
      // addresses because SET precedes WHERE.
      await this.database.execute(`UPDATE world_tiles SET used_at = ? WHERE ${condition}`, [now, ...values]);
      for (const row of rows) {
        found.push({
          ...addressOf(row),
          fetchedAt: numberOf(row.fetched_at),
          etag: textOrNull(row.etag),
          points: points.get(tileKey(row)) ?? [],
          clusters: listOf(row.clusters) as WorldCluster[],
        });
      }
    }
    return found;
  }

  /** Puts a tile in the place of what was known of it. */
  async putTile(
    address: WorldTileAddress,
    points: readonly WorldPoint[],
    clusters: readonly WorldCluster[],
    etag: string | null,
    fetchedAt: number,
  ): Promise<void> {
    const { z, x, y } = address;
    // One transaction, so a failure halfway can't leave new points beside the old etag, which
    // would let the server confirm content that isn't here.
    await this.database.transaction(async (transaction) => {
      // Inserting alone would keep points that the new answer no longer lists.
      await transaction.execute('DELETE FROM world_points WHERE z = ? AND x = ? AND y = ?', [z, x, y]);
      await this.insertPoints(transaction, address, points);
      // `used_at` starts at the fetch time, so a tile that was just loaded isn't the first to be
      // dropped.
      await transaction.execute(
        `INSERT OR REPLACE INTO world_tiles (z, x, y, fetched_at, etag, clusters, used_at)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
        [z, x, y, fetchedAt, etag, JSON.stringify(clusters), fetchedAt],
      );
    });
  }

  /** The server said that the tile is still as it is here. */
  async touchTile({ z, x, y }: WorldTileAddress, at: number): Promise<void> {
    // Points, clusters and etag stay as they are. An address that isn't stored changes nothing.
    await this.database.execute('UPDATE world_tiles SET fetched_at = ?, used_at = ? WHERE z = ? AND x = ? AND y = ?', [
      at,
      at,
      z,
      x,
      y,
    ]);
  }

  /**
   * Ids that stand in no tile are missing from the map.
   */
  async latestPoints(ids: readonly string[]): Promise<ReadonlyMap<string, WorldPoint>> {
    const latest = new Map<string, WorldPoint>();
    for (const asked of slices(ids, IDS_PER_QUERY)) {
      const rows = await this.database.query(
        `SELECT ${POINT_COLUMNS} FROM world_points WHERE id IN (${placeholders(asked.length)})`,
        asked,
      );
      for (const row of rows) keepLatest(latest, pointOf(row));
    }
    return latest;
  }

  /** What other tiles know of an area, with the age of the oldest answer it rests on. */
  async pointsIn(bounds: WorldBounds): Promise<{ points: WorldPoint[]; fetchedAt: number } | null> {
    // The join gives each point the fetch time of its tile, as points have none of their own.
    const rows = await this.database.query(
      `SELECT id, lat, lon, symbol, reported_at, object, fetched_at FROM world_points JOIN world_tiles USING (z, x, y)
       WHERE lon >= ? AND lon < ? AND lat > ? AND lat <= ?`,
      [bounds.west, bounds.east, bounds.south, bounds.north],
    );
    const latest = new Map<string, WorldPoint & { readonly fetchedAt: number }>();
    for (const row of rows) keepLatest(latest, { ...pointOf(row), fetchedAt: numberOf(row.fetched_at) });
    // Null means that nothing is known of the area, which differs from a tile that was fetched and
    // found empty.
    if (latest.size === 0) return null;
    const points: WorldPoint[] = [];
    let oldest = Number.POSITIVE_INFINITY;
    for (const { fetchedAt, ...point } of latest.values()) {
      points.push(point);
      // Looks just at the copies that won. If a station's older copy came from a tile fetched
      // earlier, that tile doesn't make the result older.
      oldest = Math.min(oldest, fetchedAt);
    }
    return { points, fetchedAt: oldest };
  }

  /**
   * Newest first and one per station. The limit applies after the grouping, so copies in several
   * tiles don't use it up.
   */
  async recentPoints(since: number, limit: number): Promise<WorldPoint[]> {
    // With max() SQLite takes the other columns from the row that holds the maximum.
    const rows = await this.database.query(
      `SELECT id, lat, lon, symbol, max(reported_at) AS reported_at, object FROM world_points
       WHERE reported_at >= ? GROUP BY id ORDER BY max(reported_at) DESC LIMIT ?`,
      [since, limit],
    );
    return rows.map(pointOf);
  }

  async detail(id: string, now: number): Promise<WorldDetailEntry | null> {
    const row = await queryOne(this.database, 'SELECT * FROM world_details WHERE id = ?', [id]);
    if (!row) return null;
    // Reading counts as use and protects the entry when `prune` cuts down to `maxDetails`.
    await this.database.execute('UPDATE world_details SET used_at = ? WHERE id = ?', [now, id]);
    return {
      id,
      body: textOf(row.body),
      heardAt: numberOf(row.heard_at),
      fetchedAt: numberOf(row.fetched_at),
      etag: textOrNull(row.etag),
      weather: textOrNull(row.weather),
      weatherFetchedAt: numberOrNull(row.weather_fetched_at),
      weatherEtag: textOrNull(row.weather_etag),
    };
  }

  async putDetail(id: string, body: string, heardAt: number, etag: string | null, fetchedAt: number): Promise<void> {
    // An upsert instead of INSERT OR REPLACE, which would delete the old row and its weather with
    // it. Here the weather columns aren't named, so they keep their values.
    await this.database.execute(
      `INSERT INTO world_details (id, body, heard_at, fetched_at, etag, used_at) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET body = excluded.body, heard_at = excluded.heard_at,
         fetched_at = excluded.fetched_at, etag = excluded.etag, used_at = excluded.used_at`,
      [id, body, heardAt, fetchedAt, etag, fetchedAt],
    );
  }

  /**
   * `heard_at` stays, so confirming a detail again and again doesn't keep it past its maximum age.
   */
  async touchDetail(id: string, at: number): Promise<void> {
    await this.database.execute('UPDATE world_details SET fetched_at = ?, used_at = ? WHERE id = ?', [at, at, id]);
  }

  /** Weather belongs to a station's detail; without one here it isn't kept. */
  async putWeather(id: string, weather: string, etag: string | null, at: number): Promise<void> {
    await this.database.execute(
      'UPDATE world_details SET weather = ?, weather_etag = ?, weather_fetched_at = ?, used_at = ? WHERE id = ?',
      [weather, etag, at, at, id],
    );
  }

  /**
   * Renews the weather's time but not the detail's; the two are fetched and confirmed separately.
   */
  async touchWeather(id: string, at: number): Promise<void> {
    await this.database.execute('UPDATE world_details SET weather_fetched_at = ?, used_at = ? WHERE id = ?', [
      at,
      at,
      id,
    ]);
  }

  /** Drops what is too old, then what was used longest ago, and answers how many points and details went. */
  async prune(now: number, limits: WorldLimits = WORLD_LIMITS): Promise<number> {
    const oldestPoint = now - limits.pointMaxAgeMs;
    // Age comes first, so that the limits on numbers below count just what is left and don't push
    // out useful tiles for the sake of expired points.
    let pruned = await deleteInBatches(this.database, 'world_points', 'reported_at < ?', [oldestPoint]);
    pruned += await deleteInBatches(this.database, 'world_details', 'heard_at < ?', [now - limits.detailMaxAgeMs]);
    pruned += await this.dropLeastUsedTiles(limits.maxPoints);
    // Skips the `maxDetails` entries used last and deletes the rest. LIMIT -1 means no limit;
    // SQLite accepts OFFSET only after a LIMIT.
    const { changes } = await this.database.execute(
      `DELETE FROM world_details
       WHERE id IN (SELECT id FROM world_details ORDER BY used_at DESC LIMIT -1 OFFSET ?)`,
      [limits.maxDetails],
    );
    pruned += changes;
    // Removes tiles that hold neither points nor clusters, once their answer is older than a point
    // may be. A younger empty tile stays, as it still tells that nothing is there. These rows
    // aren't part of the returned number.
    await this.database.execute(
      `DELETE FROM world_tiles WHERE clusters = '[]' AND fetched_at < ?
       AND NOT EXISTS (SELECT 1 FROM world_points AS p WHERE (p.z, p.x, p.y) = (world_tiles.z, world_tiles.x, world_tiles.y))`,
      [oldestPoint],
    );
    return pruned;
  }

  async dropTile({ z, x, y }: WorldTileAddress): Promise<void> {
    // Both deletes succeed or fail together; a tile left without its points would look like an
    // empty area.
    await this.database.transaction(async (transaction) => {
      await transaction.execute('DELETE FROM world_points WHERE z = ? AND x = ? AND y = ?', [z, x, y]);
      await transaction.execute('DELETE FROM world_tiles WHERE z = ? AND x = ? AND y = ?', [z, x, y]);
    });
  }

  async clear(): Promise<void> {
    await this.database.execute('DELETE FROM world_points');
    await this.database.execute('DELETE FROM world_tiles');
    await this.database.execute('DELETE FROM world_details');
  }

  private async insertPoints(
    transaction: SqlDatabase,
    { z, x, y }: WorldTileAddress,
    points: readonly WorldPoint[],
  ): Promise<void> {
    // The JSON path reads `packed[0]` to learn the number of fields, so it needs at least one
    // point.
    if (points.length === 0) return;
    // A station that the feed lists twice keeps its last listing.
    const insert = `INSERT OR REPLACE INTO world_points (z, x, y, ${POINT_COLUMNS})`;
    const packed = points.map(packPoint);
    const inserted = await this.withJson(() => {
      // Gives `json_extract(value, '$[0]')` to `'$[5]'`, one for each place in the packed point.
      const fields = packed[0]!.map((_, index) => `json_extract(value, '$[${index}]')`);
      // Binds four values however many points there are, since `json_each` unfolds the single text
      // into rows.
      return transaction.execute(`${insert} SELECT ?, ?, ?, ${fields.join(', ')} FROM json_each(?)`, [
        z,
        x,
        y,
        JSON.stringify(packed),
      ]);
    });
    if (inserted) return;
    // Reached when JSON functions are missing. 250 points take three statements, all in the
    // caller's transaction.
    for (const some of slices(packed, POINTS_PER_INSERT)) {
      const rows = some.map(() => `(${placeholders(9)})`).join(', ');
      await transaction.execute(
        `${insert} VALUES ${rows}`,
        some.flatMap((point) => [z, x, y, ...point]),
      );
    }
  }

  private async pointsByTile(
    condition: string,
    values: readonly SqlValue[],
  ): Promise<ReadonlyMap<string, readonly WorldPoint[]>> {
    // `condition` and `values` come from `tiles` and have to match, as the placeholders are filled
    // by position.
    const packed = await this.withJson(() =>
      this.database.query(
        `SELECT z, x, y, json_group_array(json_array(${POINT_COLUMNS})) AS points
         FROM world_points WHERE ${condition} GROUP BY z, x, y`,
        values,
      ),
    );
    // Tiles without points form no group and so have no entry; `tiles` fills in an empty list.
    if (packed) return new Map(packed.map((row) => [tileKey(row), listOf(row.points).map(unpackPoint)]));

    const points = new Map<string, WorldPoint[]>();
    const rows = await this.database.query(
      `SELECT z, x, y, ${POINT_COLUMNS} FROM world_points WHERE ${condition}`,
      values,
    );
    for (const row of rows) {
      const list = points.get(tileKey(row));
      if (list) list.push(pointOf(row));
      else points.set(tileKey(row), [pointOf(row)]);
    }
    return points;
  }

  private async dropLeastUsedTiles(maxPoints: number): Promise<number> {
    let excess = (await queryNumber(this.database, 'SELECT count(*) FROM world_points')) - maxPoints;
    if (excess <= 0) return 0;
    // The LEFT JOIN keeps tiles without points, and `count(id)` gives 0 for them because it skips
    // nulls. Those used longest ago come first.
    const tiles = await this.database.query(
      `SELECT z, x, y, count(id) AS points FROM world_tiles LEFT JOIN world_points USING (z, x, y)
       GROUP BY z, x, y ORDER BY used_at`,
    );
    let dropped = 0;
    for (const tile of tiles) {
      // Whole tiles go, so the total may end up below the limit. With 3 points and a limit of 2, a
      // first tile of 2 points leaves 1.
      if (excess <= 0) break;
      await this.dropTile(addressOf(tile));
      dropped += numberOf(tile.points);
      excess -= numberOf(tile.points);
    }
    return dropped;
  }

  /** Runs a statement that needs SQLite's JSON functions; undefined when this SQLite has none. */
  private async withJson<T>(run: () => Promise<T>): Promise<T | undefined> {
    // After the first refusal, callers go straight to their plain statements.
    if (!this.json) return undefined;
    try {
      // The `await` is needed here: without it a rejected promise would leave the method before
      // the catch could see it.
      return await run();
    } catch (error) {
      const text = asError(error).message;
      // `json_each` is used like a table, so SQLite may report it as a missing table instead of a
      // missing function. Errors that don't match go to the caller.
      if (!/json_each|json_extract|json_group_array|json_array|no such function|no such table/i.test(text)) throw error;
      this.json = false;
      return undefined;
    }
  }
}

/** A point as the JSON texts hold it, in the order of `POINT_COLUMNS`. */
function packPoint(point: WorldPoint): SqlValue[] {
  // SQL and JSON both need the boolean as a number here, so either path stores the same value.
  return [point.id, point.latitude, point.longitude, point.symbol, point.reportedAt, toSqlBool(point.object)];
}

function unpackPoint(packed: unknown): WorldPoint {
  const [id, lat, lon, symbol, reported_at, object] = packed as SqlValue[];
  // Gives the values their column names again, so `pointOf` converts them the same way for both
  // paths.
  return pointOf({ id, lat, lon, symbol, reported_at, object } as SqlRow);
}

function pointOf(row: SqlRow): WorldPoint {
  return {
    id: textOf(row.id),
    latitude: numberOf(row.lat),
    longitude: numberOf(row.lon),
    symbol: textOrNull(row.symbol),
    reportedAt: numberOf(row.reported_at),
    object: fromSqlBool(row.object),
  };
}

/** The same station stands in tiles of several zoom levels. */
function keepLatest<Point extends WorldPoint>(latest: Map<string, Point>, point: Point): void {
  const known = latest.get(point.id);
  // With equal times the copy seen first stays. Points that carry a `fetchedAt` are replaced
  // whole, so the time stays with its own copy.
  if (!known || point.reportedAt > known.reportedAt) latest.set(point.id, point);
}

function addressOf(row: SqlRow): WorldTileAddress {
  return { z: numberOf(row.z), x: numberOf(row.x), y: numberOf(row.y) };
}

function tileKey(row: SqlRow): string {
  // For example '5/1/2'. Rows from the tile query and the point query give the same key, which is
  // how `tiles` brings them together.
  return `${row.z}/${row.x}/${row.y}`;
}
