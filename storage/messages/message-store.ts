import { slices } from '../slices';
import type { SqlDatabase } from '../sql';
import { escapeLike, numberOf, numberOrNull, placeholders, queryOne, textOf } from '../sql-values';
import { refreshThreadSummary } from '../threads/thread-summary';
import { rememberDeleted } from './deleted-messages';
import { type Message, messageOf, readMessage, readMessages } from './message-rows';

const IDS_PER_STATEMENT = 500;

/** Which messages of a conversation to read: those of a span of time, and some beside it. */
export interface Stretch {
  readonly from: number;
  /** Null goes on to the newest. */
  readonly to: number | null;
  /** How many more from before it, and from after it. */
  readonly older?: number;
  readonly newer?: number;
}

export interface ConversationPart {
  /** Oldest first. */
  readonly messages: readonly Message[];
  readonly hasOlder: boolean;
  readonly hasNewer: boolean;
}

export interface SearchHit {
  readonly message: Message;
  readonly archived: boolean;
}

/** The messages of all conversations, as screens read them. */
export class MessageStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  getMessage(id: string): Promise<Message | undefined> {
    return readMessage(this.database, id);
  }

  /** The newest messages of a thread, oldest first. */
  async listMessages(
    threadId: string,
    options: { readonly before?: number; readonly limit?: number; readonly since?: number } = {},
  ): Promise<readonly Message[]> {
    const { before = Number.MAX_SAFE_INTEGER, limit = 200, since = Number.MAX_SAFE_INTEGER } = options;
    // All that came since then are listed, however many they are.
    const newest = await readMessages(
      this.database,
      `WHERE thread_id = ? AND created_at < ? ORDER BY created_at DESC, rowid DESC
        LIMIT max(?, (SELECT count(*) FROM messages WHERE thread_id = ? AND created_at >= ?))`,
      [threadId, before, limit, threadId, since],
    );
    return newest.reverse();
  }

  /** Reads anywhere in a thread, in a time that doesn't depend on how long it is. */
  async listStretch(threadId: string, { from, to, older = 0, newer = 0 }: Stretch): Promise<ConversationPart> {
    const end = to ?? Number.MAX_SAFE_INTEGER;
    const edges = await queryOne(
      this.database,
      `SELECT
        (SELECT min(created_at) FROM messages WHERE thread_id = ?) AS oldest,
        (SELECT max(created_at) FROM messages WHERE thread_id = ?) AS newest,
        (SELECT min(created_at) FROM (
          SELECT created_at FROM messages WHERE thread_id = ? AND created_at < ? ORDER BY created_at DESC LIMIT ?
        )) AS first,
        (SELECT max(created_at) FROM (
          SELECT created_at FROM messages WHERE thread_id = ? AND created_at > ? ORDER BY created_at LIMIT ?
        )) AS last`,
      [threadId, threadId, threadId, from, older, threadId, end, newer],
    );
    const first = numberOrNull(edges?.first) ?? from;
    const last = numberOrNull(edges?.last) ?? end;
    return {
      messages: await readMessages(
        this.database,
        'WHERE thread_id = ? AND created_at BETWEEN ? AND ? ORDER BY created_at, rowid',
        [threadId, first, last],
      ),
      hasOlder: numberOf(edges?.oldest) < first,
      hasNewer: numberOf(edges?.newest) > last,
    };
  }

  /** The oldest of so many messages that were received last; null when there are fewer. */
  async oldestReceived(threadId: string, ofLast: number): Promise<Message | null> {
    const [oldest] = await readMessages(
      this.database,
      "WHERE thread_id = ? AND direction = 'in' ORDER BY created_at DESC, rowid DESC LIMIT 1 OFFSET ?",
      [threadId, ofLast - 1],
    );
    return oldest ?? null;
  }

  /** The parts of one long message. */
  listGroup(groupId: string): Promise<readonly Message[]> {
    return readMessages(this.database, 'WHERE group_id = ? ORDER BY part_index', [groupId]);
  }

  /** The newest messages that hold the text, or whose sender or addressee does. */
  async searchMessages(query: string, options: { readonly limit?: number } = {}): Promise<readonly Message[]> {
    return (await this.searchMessagesGrouped(query, options)).map((found) => found.message);
  }

  /** As `searchMessages`, and tells which of them stand in archived threads. */
  async searchMessagesGrouped(query: string, options: { readonly limit?: number } = {}): Promise<readonly SearchHit[]> {
    const text = query.trim();
    if (text === '') return [];
    const rows = await this.database.query(
      `SELECT messages.*, threads.archived_at
       FROM (
         SELECT rowid AS found FROM messages WHERE text LIKE ? ESCAPE '\\' OR peer_call LIKE ? ESCAPE '\\'
         ORDER BY created_at DESC, rowid DESC LIMIT ?
       ) JOIN messages ON messages.rowid = found LEFT JOIN threads ON threads.id = messages.thread_id
       ORDER BY messages.created_at DESC, messages.rowid DESC`,
      [`%${escapeLike(text)}%`, `%${escapeLike(text.toUpperCase())}%`, options.limit ?? 100],
    );
    return rows.map((row) => ({ message: messageOf(row), archived: row.archived_at !== null }));
  }

  async markMessagesRead(ids: readonly string[], at: number): Promise<void> {
    const threads = new Set<string>();
    for (const slice of slices(ids, IDS_PER_STATEMENT)) {
      const unread = `id IN (${placeholders(slice.length)}) AND direction = 'in' AND read_at IS NULL`;
      const rows = await this.database.query(`SELECT DISTINCT thread_id FROM messages WHERE ${unread}`, slice);
      if (rows.length === 0) continue;
      for (const row of rows) threads.add(textOf(row.thread_id));
      await this.database.execute(`UPDATE messages SET read_at = ? WHERE ${unread}`, [at, ...slice]);
    }
    for (const thread of threads) await refreshThreadSummary(this.database, thread);
  }

  async deleteMessage(id: string): Promise<void> {
    const message = await this.getMessage(id);
    if (!message) return;
    await rememberDeleted(this.database, [message]);
    await this.database.execute('DELETE FROM messages WHERE id = ?', [id]);
    await refreshThreadSummary(this.database, message.threadId);
  }
}
