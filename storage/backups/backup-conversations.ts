/*
 * Moves threads and messages between the database and a backup file. Export turns the rows of both
 * tables into plain entries; import writes them back, where a restore first empties both tables
 * and a merge adds to what is there. Import keeps a fixed order of threads, messages and recount,
 * because the later steps read from the tables what the earlier ones wrote. The caller's `counts`
 * is changed along the way and carries the tally, and the issues of messages without a thread,
 * back out.
 */
import { nextTurn } from '../../foundation/next-turn';
import { deleteInBatches } from '../batched-deletes';
import { insertMessage } from '../messages/message-rows';
import { slices } from '../slices';
import type { SqlDatabase, SqlRow } from '../sql';
import { fromSqlBool, numberOf, numberOrNull, placeholders, queryOne, textOf, textOrNull } from '../sql-values';
import { deleteThreadIfEmpty, insertThread } from '../threads/thread-rows';
import type { BackupFile, BackupMessage, BackupThread } from './backup-file';
import { messageColumns, messageEntry } from './backup-messages';
import type { BackupImportOptions, ImportCounts } from './backup-options';
import { MessagesHere } from './messages-here';
import { tablePages } from './table-pages';

/**
 * Each thread takes one placeholder in the recount's IN list, so this bounds the parameters of a
 * statement: 250 threads go out as 100, 100 and 50.
 */
const THREADS_PER_STATEMENT = 100;
const MESSAGES_PER_TURN = 1000;

export async function exportConversations(database: SqlDatabase): Promise<Pick<BackupFile, 'threads' | 'messages'>> {
  const messages: BackupMessage[] = [];
  for await (const rows of tablePages(database, 'messages')) messages.push(...rows.map(messageEntry));
  // Last, since a message that comes meanwhile may begin a conversation, and without that none can be restored.
  const threads = await database.query('SELECT * FROM threads ORDER BY last_activity_at, id');
  // The id settles equal times, so the same rows give the same order in the file whatever order
  // the pages came in.
  messages.sort((a, b) => a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1));
  return { threads: threads.map(threadEntry), messages };
}

export async function importConversations(
  transaction: SqlDatabase,
  file: BackupFile,
  options: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  const { threads, messages } = file;
  if (options.mode === 'restore') {
    // Messages without their threads, or the other way round, are a damaged file: it must not cost the device's own.
    if (!threads || !messages) return;
    await deleteInBatches(transaction, 'messages', 'TRUE');
    await deleteInBatches(transaction, 'threads', 'TRUE');
  } else if (!threads && !messages) {
    // A merge can do with one of the two: messages alone may join threads the device has, and
    // threads alone may still bring names.
    return;
  }
  // Threads go first, since `importMessages` skips each message whose thread is not in the table
  // by then.
  for (const thread of threads ?? []) await importThread(transaction, thread, counts);
  await importMessages(transaction, messages ?? [], options, counts);
  await recountThreads(transaction);
}

/**
 * Leaves out the unread count and the last text, which `recountThreads` works out from the
 * messages after an import.
 */
function threadEntry(row: SqlRow): BackupThread {
  return {
    id: textOf(row.id),
    kind: textOf(row.kind),
    peer: textOf(row.peer),
    displayName: textOrNull(row.display_name),
    lastActivityAt: numberOf(row.last_activity_at),
    muted: fromSqlBool(row.muted),
    archivedAt: numberOrNull(row.archived_at),
  };
}

async function importThread(transaction: SqlDatabase, thread: BackupThread, counts: ImportCounts): Promise<void> {
  const { id, displayName } = thread;
  const known = await queryOne(transaction, 'SELECT peer, display_name FROM threads WHERE id = ?', [id]);
  if (!known) {
    await insertThread(transaction, { ...thread, at: thread.lastActivityAt });
    counts.threadsInserted++;
    return;
  }
  // A name equal to the peer counts as none. With peer and name both "N0CALL", a file's "Base
  // camp" is taken over; a thread already called "Home" keeps its name. Nothing else of a known
  // thread changes, so its muted and archived state stay the device's own.
  const hasOwnName = known.display_name !== null && known.display_name !== known.peer;
  if (displayName === null || hasOwnName || displayName === known.peer) return;
  await transaction.execute('UPDATE threads SET display_name = ? WHERE id = ?', [displayName, id]);
  counts.threadsUpdated++;
}

/** Unlike the recount of `ThreadStore`, this one shows a picture without a text as what it is: an empty text. */
async function recountThreads(transaction: SqlDatabase): Promise<void> {
  const threads = await transaction.query('SELECT id FROM threads');
  for (const rows of slices(threads, THREADS_PER_STATEMENT)) {
    // A thread without messages keeps its `last_activity_at` through the coalesce, while its count
    // becomes 0 and its last text null. Among messages with the same `created_at`, the highest
    // rowid supplies the text.
    await transaction.execute(
      `UPDATE threads SET
         unread_count =
           (SELECT count(*) FROM messages WHERE thread_id = threads.id AND direction = 'in' AND read_at IS NULL),
         last_activity_at =
           coalesce((SELECT max(created_at) FROM messages WHERE thread_id = threads.id), last_activity_at),
         last_message_text =
           (SELECT text FROM messages WHERE thread_id = threads.id ORDER BY created_at DESC, rowid DESC LIMIT 1)
       WHERE id IN (${placeholders(rows.length)})`,
      rows.map((row) => textOf(row.id)),
    );
  }
}

async function importMessages(
  transaction: SqlDatabase,
  messages: readonly BackupMessage[],
  options: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  // A restore has just emptied the table, so there is nothing to compare with: `here` stays null
  // and every message with a known thread goes on to the insert.
  const here = options.mode === 'merge' ? await MessagesHere.read(transaction) : null;
  const threadIds = new Set((await transaction.query('SELECT id FROM threads')).map((row) => textOf(row.id)));
  const perhapsEmpty = new Set<string>();
  for (const [index, message] of messages.entries()) {
    // Those that are here already take no statement, between which others would have their turn.
    if (index % MESSAGES_PER_TURN === 0) await nextTurn();
    if (!threadIds.has(message.threadId)) {
      const time = new Date(message.createdAt).toISOString();
      counts.issues.push({
        path: 'messages',
        message: `Message at ${time} belongs to thread "${message.threadId}", which is not in this file or on this device. Skipped.`,
      });
      continue;
    }
    if (await here?.has(message)) {
      perhapsEmpty.add(message.threadId);
      counts.messagesSkipped++;
      continue;
    }
    const isNew = await insertMessage(transaction, messageColumns(message, options), { ifNew: true });
    if (isNew) counts.messagesInserted++;
    else counts.messagesSkipped++;
  }
  // Just threads with a message that was already here are tried, so a thread for which the file
  // holds no messages stays. If three threads were inserted and one is removed here, the count
  // ends at two.
  for (const id of perhapsEmpty) {
    // It may have stood empty before.
    if ((await deleteThreadIfEmpty(transaction, id)) && counts.threadsInserted > 0) counts.threadsInserted--;
  }
}
