import { type DeliveryState, type DeliveryVia, deliverySentVia } from '../messages/delivery-states';
import { type MessageDirection, viaOf } from '../messages/message-rows';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import { fromSqlBool, numberOf, numberOrNull, textOf, textOrNull, toSqlBool } from '../sql-values';
import type { ThreadKind } from './thread-ids';

/** A conversation, with the facts of its newest message. */
export interface Thread {
  readonly id: string;
  readonly kind: ThreadKind;
  readonly peer: string;
  readonly displayName: string | null;
  readonly lastActivityAt: number;
  readonly lastMessageText: string | null;
  readonly unreadCount: number;
  readonly muted: boolean;
  readonly archivedAt: number | null;
  /** Of the thread's newest message, null without one. */
  readonly lastMessageDirection: MessageDirection | null;
  readonly lastMessageState: DeliveryState | null;
  readonly lastMessageSentVia: DeliveryVia | null;
}

export interface NewThread {
  readonly id: string;
  /** A `ThreadKind`, or one that only the newer version on another of the user's devices knows. */
  readonly kind: string;
  readonly peer: string;
  readonly displayName: string | null;
  readonly at: number;
  readonly muted?: boolean;
  readonly archivedAt?: number | null;
}

/** Reads the threads that the condition picks, last active first. */
export async function readThreads(
  database: SqlDatabase,
  condition: string,
  params: readonly SqlValue[],
): Promise<readonly Thread[]> {
  const rows = await database.query(
    `SELECT t.*, m.direction AS last_direction, m.state AS last_state, m.transmitted_via AS last_via
     FROM (SELECT * FROM threads ${condition}) t
     LEFT JOIN messages m ON m.rowid = (
       SELECT newest.rowid FROM messages newest
       WHERE newest.thread_id = t.id ORDER BY newest.created_at DESC, newest.rowid DESC LIMIT 1
     )
     ORDER BY t.last_activity_at DESC`,
    params,
  );
  return rows.map(threadOf);
}

export async function readThread(database: SqlDatabase, id: string): Promise<Thread | undefined> {
  return (await readThreads(database, 'WHERE id = ?', [id]))[0];
}

/**
 * Answers the thread, made when its id is new. One that exists keeps its name, its mute and its archive. `name` is what
 * the error calls the thread when it can't be read back.
 */
export async function ensureThread(
  database: SqlDatabase,
  thread: NewThread,
  name = `thread ${thread.id}`,
): Promise<Thread> {
  await insertThread(database, thread);
  const stored = await readThread(database, thread.id);
  if (!stored) throw new Error(`${name} vanished immediately after insert`);
  return stored;
}

/** A thread that exists stays as it is. */
export async function insertThread(database: SqlDatabase, thread: NewThread): Promise<void> {
  await database.execute(
    `INSERT INTO threads (id, kind, peer, display_name, last_activity_at, muted, archived_at)
     VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT (id) DO NOTHING`,
    [
      thread.id,
      thread.kind,
      thread.peer,
      thread.displayName,
      thread.at,
      toSqlBool(thread.muted === true),
      thread.archivedAt ?? null,
    ],
  );
}

export async function deleteThreadIfEmpty(database: SqlDatabase, id: string): Promise<boolean> {
  const { changes } = await database.execute(
    'DELETE FROM threads WHERE id = ? AND NOT EXISTS (SELECT 1 FROM messages WHERE thread_id = threads.id)',
    [id],
  );
  return changes > 0;
}

function threadOf(row: SqlRow): Thread {
  const lastMessageState = textOrNull(row.last_state) as DeliveryState | null;
  return {
    id: textOf(row.id),
    kind: textOf(row.kind) as ThreadKind,
    peer: textOf(row.peer),
    displayName: textOrNull(row.display_name),
    lastActivityAt: numberOf(row.last_activity_at),
    lastMessageText: textOrNull(row.last_message_text),
    unreadCount: numberOf(row.unread_count),
    muted: fromSqlBool(row.muted),
    archivedAt: numberOrNull(row.archived_at),
    lastMessageDirection: textOrNull(row.last_direction) as MessageDirection | null,
    lastMessageState,
    lastMessageSentVia: deliverySentVia({ state: lastMessageState, transmittedVia: viaOf(row.last_via) }),
  };
}
