import { DAY_MS } from '../foundation/durations';
import type { SqlDatabase, SqlValue } from './sql';
import { placeholders, queryNumber, textOf } from './sql-values';

/** Long enough for who comes back from a journey. */
const KEEP_MS = 90 * DAY_MS;
/** The most conversations with something unread, whoever floods the station with callsigns. */
export const MOST_UNREAD_THREADS = 5000;
const THREADS_PER_PASS = 50;

/** Nobody has ever opened them, answered, or put them aside, and their station isn't pinned. */
const UNTOUCHED = `kind = 'direct' AND unread_count > 0 AND muted = 0 AND archived_at IS NULL
  AND NOT EXISTS (
    SELECT 1 FROM messages WHERE thread_id = threads.id AND (direction = 'out' OR read_at IS NOT NULL)
  )
  AND NOT EXISTS (SELECT 1 FROM pinned WHERE peer = pinned.call OR peer GLOB pinned.call || '-*')`;

/** Forgets what strangers wrote and nobody looked at, by age and number, as stations are. A null cutoff keeps any age. */
export async function pruneStrangers(
  database: SqlDatabase,
  { now, cutoff }: { readonly now: number; readonly cutoff: number | null },
): Promise<number> {
  const before = cutoff === null ? 0 : Math.min(cutoff, now - KEEP_MS);
  const old = await deleteOldest(database, 'last_activity_at < ?', [before], Number.POSITIVE_INFINITY);
  const unread = await queryNumber(database, "SELECT count(*) FROM threads WHERE kind = 'direct' AND unread_count > 0");
  return old + (await deleteOldest(database, '1', [], unread - MOST_UNREAD_THREADS));
}

async function deleteOldest(
  database: SqlDatabase,
  condition: string,
  params: readonly SqlValue[],
  most: number,
): Promise<number> {
  let deleted = 0;
  while (deleted < most) {
    const wanted = Math.min(THREADS_PER_PASS, most - deleted);
    const found = await database.transaction(async (transaction) => {
      const rows = await transaction.query(
        `SELECT id FROM threads WHERE ${condition} AND ${UNTOUCHED} ORDER BY last_activity_at LIMIT ?`,
        [...params, wanted],
      );
      const ids = rows.map(({ id }) => textOf(id));
      const those = placeholders(ids.length);
      await transaction.execute(`DELETE FROM messages WHERE thread_id IN (${those})`, ids);
      await transaction.execute(`DELETE FROM threads WHERE id IN (${those})`, ids);
      return ids.length;
    });
    deleted += found;
    if (found < wanted) break;
  }
  return deleted;
}
