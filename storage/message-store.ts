import { type Message, messageOf, selectThreads, type Thread, threadOf } from './message-rows';
import type { SqlDatabase, SqlValue } from './sql';
import { escapeLike, numberOf, numberOrNull, placeholders, queryOne } from './sql-values';
import type { ThreadKind } from './thread-ids';
import { ThreadRepairs } from './thread-repairs';

const MESSAGES_PER_STEP = 10_000;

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

/** Which threads to list; without options the latest 200 of the inbox. */
export interface ThreadQuery {
  readonly archived?: boolean;
  readonly limit?: number;
  /** Nothing has happened in them since. */
  readonly until?: number;
  readonly kinds?: readonly ThreadKind[];
  /** Their names or last messages hold it. */
  readonly text?: string;
}

export interface SearchHit {
  readonly message: Message;
  readonly archived: boolean;
}

/**
 * The station's conversations of every kind. One class to those who use it, written in layers by subject: threads
 * (thread-store), what comes in, what goes out, mail and packet sessions, repairs, and here the lists that screens read.
 */
export class MessageStore extends ThreadRepairs {
  /** The same store inside a transaction, with the filing rules of this moment. */
  bound(transaction: SqlDatabase): MessageStore {
    return new MessageStore(transaction, this.rules);
  }

  async listThreads(query: ThreadQuery = {}): Promise<readonly Thread[]> {
    const { archived = false, limit = 200, until = Number.MAX_SAFE_INTEGER, kinds, text = '' } = query;
    const like = `%${escapeLike(text)}%`;
    const rows = await this.database.query(
      selectThreads(
        `WHERE archived_at IS ${archived ? 'NOT NULL' : 'NULL'} AND last_activity_at <= ?
          ${kinds ? `AND kind IN (${placeholders(kinds.length)})` : ''}
          ${text === '' ? '' : "AND (peer || ' ' || ifnull(display_name, '') || ' ' || ifnull(last_message_text, '')) LIKE ? ESCAPE '\\'"}
         ORDER BY last_activity_at DESC LIMIT ?`,
      ),
      [until, ...(kinds ?? []), ...(text === '' ? [] : [like]), limit],
    );
    return rows.map(threadOf);
  }

  archivedCount(): Promise<number> {
    return this.number('SELECT count(*) AS value FROM threads WHERE archived_at IS NOT NULL');
  }

  /** Muted threads don't count. */
  totalUnread(): Promise<number> {
    return this.number('SELECT sum(unread_count) AS value FROM threads WHERE muted = 0');
  }

  /** How much is unread in the inbox, muted threads aside: in services, and in all the others. */
  async unreadInbox(): Promise<{ readonly services: number; readonly others: number }> {
    const row = await queryOne(
      this.database,
      `SELECT sum(CASE kind WHEN 'service' THEN unread_count END) AS services, sum(unread_count) AS every
       FROM threads WHERE unread_count > 0 AND muted = 0 AND archived_at IS NULL`,
    );
    const services = numberOf(row?.services);
    return { services, others: numberOf(row?.every) - services };
  }

  /** The newest messages of a thread, oldest first. */
  async listMessages(
    threadId: string,
    options: { readonly before?: number; readonly limit?: number; readonly since?: number } = {},
  ): Promise<readonly Message[]> {
    const { before = Number.MAX_SAFE_INTEGER, limit = 200, since = Number.MAX_SAFE_INTEGER } = options;
    // All that came since then are listed, however many they are.
    const newest = await this.messages(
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
      messages: await this.messages('WHERE thread_id = ? AND created_at BETWEEN ? AND ? ORDER BY created_at, rowid', [
        threadId,
        first,
        last,
      ]),
      hasOlder: numberOf(edges?.oldest) < first,
      hasNewer: numberOf(edges?.newest) > last,
    };
  }

  /** The parts of one long message. */
  listGroup(groupId: string): Promise<readonly Message[]> {
    return this.messages('WHERE group_id = ? ORDER BY part_index', [groupId]);
  }

  /** The requests to the device that holds the station. */
  listRelays(): Promise<readonly Message[]> {
    return this.messages("WHERE direction = 'out' AND origin = 'relay' ORDER BY created_at, id");
  }

  /** What other devices received that this one may still have to acknowledge on the air. */
  listSyncedInbound(since: number): Promise<readonly Message[]> {
    return this.messagesOfThreads(
      `threads.kind NOT IN ('app', 'group', 'bulletin')
        AND messages.direction = 'in' AND messages.origin = 'sync' AND messages.wire_id IS NOT NULL`,
      since,
    );
  }

  /** What other devices sent and this one may still hear digipeated or acknowledged. */
  listWitnessable(since: number): Promise<readonly Message[]> {
    return this.messagesOfThreads(
      `threads.kind NOT IN ('app', 'email', 'packet') AND messages.direction = 'out' AND messages.origin = 'sync'
        AND messages.via IS NULL AND messages.state IN ('queued', 'transmitted', 'digipeated')`,
      since,
    );
  }

  /** What the messaging service takes up again when it starts, messages that the user stopped among them. */
  async listPendingOutbound(): Promise<readonly Message[]> {
    const pending: Message[] = [];
    const last = await this.number('SELECT max(rowid) AS value FROM messages');
    // No index leads to them, and looking through the messages of some years in one go would keep the links waiting.
    // The plus sign keeps SQLite from taking the index of all that was sent, at every step.
    for (let from = 0; from <= last; from += MESSAGES_PER_STEP) {
      const step = await this.messages(
        `WHERE rowid BETWEEN ? AND ?
          AND +direction = 'out' AND origin IS NULL AND via IS NULL AND state NOT IN ('acked', 'rejected', 'failed')
          AND thread_id NOT GLOB 'app:*' AND thread_id NOT GLOB 'email:*' AND thread_id NOT GLOB 'packet:*'`,
        [from, from + MESSAGES_PER_STEP - 1],
      );
      pending.push(...step);
    }
    return pending.sort((a, b) => a.createdAt - b.createdAt);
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

  private async messages(rest: string, params: readonly SqlValue[] = []): Promise<Message[]> {
    return (await this.database.query(`SELECT * FROM messages ${rest}`, params)).map(messageOf);
  }

  // Thread by thread: the messages since a time have an index in each thread, but none over all of them.
  private async messagesOfThreads(condition: string, since: number): Promise<readonly Message[]> {
    const rows = await this.database.query(
      `SELECT messages.* FROM threads CROSS JOIN messages ON messages.thread_id = threads.id
       WHERE messages.created_at >= ? AND ${condition} ORDER BY messages.created_at`,
      [since],
    );
    return rows.map(messageOf);
  }

  private async number(sql: string): Promise<number> {
    return numberOf((await queryOne(this.database, sql))?.value);
  }
}
