import { deleteFirstInBatches, deleteInBatches } from '../batched-deletes';
import type { SqlDatabase, SqlValue } from '../sql';
import { placeholders, queryNumber } from '../sql-values';

/** The most rows that each table keeps; those that the operator keeps count towards it but never go. */
export const HEARD_LIMITS = { stations: 20_000, objects: 5000, telemetryDefinitions: 2000 } as const;

/** An object that was taken off the map stays known for a day after its last report. */
export const KILLED_OBJECT_KEEP_MS = 86_400_000;

interface PruneHeardOptions {
  readonly now: number;
  /** Rows last heard before this time go; null keeps rows of any age. */
  readonly cutoff: number | null;
  /** Calls, in capitals, of the station's identities. */
  readonly ownCalls: readonly string[];
}

interface PrunedHeard {
  readonly stationsPruned: number;
  readonly objectsPruned: number;
  readonly telemetryDefinitionsPruned: number;
}

/**
 * Forgets stations, objects and telemetry definitions by age and number. It keeps pinned stations, those with which the
 * user has exchanged messages, and whatever belongs to the user's own calls.
 */
export async function pruneHeard(database: SqlDatabase, options: PruneHeardOptions): Promise<PrunedHeard> {
  const { now, cutoff, ownCalls } = options;
  const keepOwn = (column: string) =>
    ownCalls.length > 0 ? `${column} NOT IN (${placeholders(ownCalls.length)})` : '1';
  const stations = { table: 'stations', unprotected: `${unkeptStation('stations')} AND ${keepOwn('call')}` };
  const objects = { table: 'objects', unprotected: keepOwn('owner_call') };
  const definitions = {
    table: 'telemetry_defs',
    unprotected: `${unkeptStation('telemetry_defs')} AND ${keepOwn('call')}`,
  };

  const removeOld = async (rows: typeof stations, condition: string, ...times: readonly SqlValue[]) =>
    deleteInBatches(database, rows.table, `${rows.unprotected} AND ${condition}`, [...ownCalls, ...times]);
  const removeExcess = async (rows: typeof stations, limit: number, oldestFirst: string) => {
    const count = await queryNumber(database, `SELECT count(*) FROM ${rows.table}`);
    return deleteFirstInBatches(database, rows.table, rows.unprotected, ownCalls, oldestFirst, count - limit);
  };

  let stationsPruned = 0;
  let objectsPruned = 0;
  let telemetryDefinitionsPruned = 0;
  if (cutoff !== null) {
    stationsPruned += await removeOld(stations, 'last_heard_at < ?', cutoff);
    objectsPruned += await removeOld(
      objects,
      '(last_heard_at < ? OR (live = 0 AND last_heard_at < ?))',
      cutoff,
      now - KILLED_OBJECT_KEEP_MS,
    );
    // A station that is still heard may go on sending telemetry by definitions that it sent long ago.
    telemetryDefinitionsPruned += await removeOld(
      definitions,
      `${NEWEST_PART} < ? AND coalesce((
        SELECT last_heard_at FROM stations
        WHERE stations.call = telemetry_defs.call AND stations.ssid = telemetry_defs.ssid
      ), 0) < ?`,
      cutoff,
      cutoff,
    );
  }
  stationsPruned += await removeExcess(stations, HEARD_LIMITS.stations, 'last_heard_at');
  objectsPruned += await removeExcess(objects, HEARD_LIMITS.objects, 'last_heard_at');
  telemetryDefinitionsPruned += await removeExcess(definitions, HEARD_LIMITS.telemetryDefinitions, NEWEST_PART);
  return { stationsPruned, objectsPruned, telemetryDefinitionsPruned };
}

const NEWEST_PART =
  'max(coalesce(names_at, 0), coalesce(units_at, 0), coalesce(equations_at, 0), coalesce(bits_at, 0))';

/**
 * Neither pinned nor in a conversation, which a bulletin is not. A thread may name its peer without the SSID, so its
 * messages are asked too.
 */
function unkeptStation(table: string): string {
  return `NOT EXISTS (SELECT 1 FROM pinned WHERE pinned.call = ${table}.call AND pinned.ssid = ${table}.ssid)
    AND call || CASE WHEN ssid <> 0 THEN '-' || ssid ELSE '' END NOT IN (SELECT upper(peer) FROM threads)
    AND NOT EXISTS (
      SELECT 1 FROM messages
      WHERE direction IN ('in', 'out') AND peer_call = ${table}.call AND peer_ssid = ${table}.ssid
        AND kind NOT IN ('bulletin', 'announcement')
    )`;
}
