import { deleteFirstInBatches } from '../batched-deletes';
import type { SqlDatabase } from '../sql';
import { placeholders, queryNumber, textOf } from '../sql-values';
import { refreshThreadSummary } from './thread-summary';

/** The most conversations with something unread, whoever floods the station with callsigns. */
export const MOST_UNREAD_THREADS = 5000;
/** The most unread messages of one conversation: bulletins come all day long where nobody looks at them. */
export const MOST_UNREAD_MESSAGES = 5000;
const THREADS_PER_PASS = 50;

/** Anybody on the air can begin one: with a callsign, or with a name for a room of bulletins. */
const FROM_STRANGERS = "kind IN ('direct', 'bulletin') AND unread_count > 0";

/** Nobody has ever opened them, answered, or put them aside, and their station isn't pinned. */
const UNTOUCHED = `${FROM_STRANGERS} AND muted = 0 AND archived_at IS NULL
  AND NOT EXISTS (
    SELECT 1 FROM messages WHERE thread_id = threads.id AND (direction = 'out' OR read_at IS NOT NULL)
  )
  AND NOT EXISTS (SELECT 1 FROM pinned WHERE peer = pinned.call OR peer GLOB pinned.call || '-*')`;

/**
 * Forgets the oldest of what strangers wrote and nobody looked at, once it is too much. A message never goes for its age:
 * its reader may have been away for long.
 */
export async function pruneStrangers(database: SqlDatabase): Promise<number> {
  const unread = await queryNumber(database, `SELECT count(*) FROM threads WHERE ${FROM_STRANGERS}`);
  const deleted = await deleteOldest(database, unread - MOST_UNREAD_THREADS);
  await pruneUnread(database);
  return deleted;
}

/** In conversations that go on, the oldest unread messages make room for new ones. */
async function pruneUnread(database: SqlDatabase): Promise<void> {
  const full = await database.query('SELECT id FROM threads WHERE unread_count > ?', [MOST_UNREAD_MESSAGES]);
  for (const id of full.map((row) => textOf(row.id))) {
    const isUnread = "thread_id = ? AND direction = 'in' AND read_at IS NULL";
    const unread = await queryNumber(database, `SELECT count(*) FROM messages WHERE ${isUnread}`, [id]);
    const tooMany = unread - MOST_UNREAD_MESSAGES;
    await deleteFirstInBatches(database, 'messages', isUnread, [id], 'created_at, rowid', tooMany);
    await database.transaction((transaction) => refreshThreadSummary(transaction, id));
  }
}

async function deleteOldest(database: SqlDatabase, most: number): Promise<number> {
  let deleted = 0;
  while (deleted < most) {
    const wanted = Math.min(THREADS_PER_PASS, most - deleted);
    const found = await database.transaction(async (transaction) => {
      const rows = await transaction.query(
        `SELECT id FROM threads WHERE ${UNTOUCHED} ORDER BY last_activity_at LIMIT ?`,
        [wanted],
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
