import { timeOfNews } from '../../foundation/time/stored-time';
import { messagePreview, PICTURE_PREVIEW } from '../messages/message-rows';
import { slices } from '../slices';
import type { SqlDatabase } from '../sql';
import { numberOf, placeholders, queryNumber, queryOne, textOf, toSqlBool } from '../sql-values';

/** How a newly filed message changes its thread. */
interface ThreadActivity {
  readonly at: number;
  readonly preview: string;
  /** The preview only changes when the thread has nothing newer. */
  readonly previewIfNewest?: boolean;
  readonly unread?: boolean;
  /** It happens now, so the thread becomes the newest of all, whatever times a wrong clock has left. */
  readonly live?: boolean;
  /** New traffic brings an archived thread back, unless it is only a copy of what happened elsewhere. */
  readonly staysArchived?: boolean;
}

const THREADS_PER_STATEMENT = 100;

/** Keeps the thread's last activity, its preview and its number of unread messages up to date with a new message. */
export async function noteActivity(database: SqlDatabase, threadId: string, activity: ThreadActivity): Promise<void> {
  const { at, preview, previewIfNewest = false, unread = false, live = false, staysArchived = false } = activity;
  await database.execute(
    `UPDATE threads SET
      last_activity_at = max(last_activity_at, ?, coalesce(
        (SELECT max(last_activity_at) + 1 FROM threads others WHERE ? AND others.last_activity_at > ?), 0
      )),
      last_message_text = CASE WHEN ? AND last_activity_at > ? THEN last_message_text ELSE ? END,
      unread_count = unread_count + ?
     WHERE id = ?`,
    [at, toSqlBool(live), at, toSqlBool(previewIfNewest), at, preview, toSqlBool(unread), threadId],
  );
  if (staysArchived) return;
  // Only where it changes something: every write to this column counts as a change for the user's other devices.
  await database.execute('UPDATE threads SET archived_at = NULL WHERE id = ? AND archived_at IS NOT NULL', [threadId]);
}

/** When something that happens now happens, as the thread has it: after all that it holds already. */
export async function liveTime(database: SqlDatabase, threadId: string, at: number): Promise<number> {
  const newest = await queryOne(database, 'SELECT max(created_at) AS at FROM messages WHERE thread_id = ?', [threadId]);
  return timeOfNews(at, numberOf(newest?.at));
}

/** Works a thread's summary out again after messages were read or deleted. */
export async function refreshThreadSummary(database: SqlDatabase, threadId: string): Promise<void> {
  const newest = await queryOne(
    database,
    `SELECT text, created_at, attachment_blob FROM messages
     WHERE thread_id = ? ORDER BY created_at DESC, rowid DESC LIMIT 1`,
    [threadId],
  );
  const unread = await queryNumber(
    database,
    "SELECT count(*) FROM messages WHERE thread_id = ? AND direction = 'in' AND read_at IS NULL",
    [threadId],
  );
  await database.execute(
    `UPDATE threads SET last_activity_at = coalesce(?, last_activity_at), last_message_text = ?, unread_count = ?
     WHERE id = ?`,
    [
      newest?.created_at ?? null,
      newest ? messagePreview(textOf(newest.text), newest.attachment_blob !== null) : null,
      unread,
      threadId,
    ],
  );
}

/** Works every thread's summary out again, after changes to many messages. */
export async function rebuildThreadCounters(database: SqlDatabase): Promise<void> {
  const ids = (await database.query('SELECT id FROM threads ORDER BY id')).map((row) => textOf(row.id));
  for (const slice of slices(ids, THREADS_PER_STATEMENT)) {
    await database.execute(
      `UPDATE threads SET
        unread_count = (
          SELECT count(*) FROM messages WHERE thread_id = threads.id AND direction = 'in' AND read_at IS NULL
        ),
        last_activity_at = coalesce(
          (SELECT max(created_at) FROM messages WHERE thread_id = threads.id), last_activity_at
        ),
        last_message_text = (
          SELECT CASE WHEN trim(text) = '' AND attachment_blob IS NOT NULL THEN ? ELSE text END
          FROM messages WHERE thread_id = threads.id ORDER BY created_at DESC, rowid DESC LIMIT 1
        )
       WHERE id IN (${placeholders(slice.length)})`,
      [PICTURE_PREVIEW, ...slice],
    );
  }
}
