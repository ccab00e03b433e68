/*
 * Lists conversations for the screens and carries out what a user does to one: naming, muting,
 * archiving, reading, deleting. Listing hands a condition to `readThreads`, which puts it in a
 * subquery and adds the newest message of the threads it picks. The unread totals add up the
 * stored `unread_count` rather than counting messages, so a change to messages has to bring that
 * column along, as `markThreadRead` does.
 */
import { rememberDeletedThread } from '../messages/deleted-messages';
import type { SqlDatabase } from '../sql';
import { escapeLike, numberOf, placeholders, queryNumber, queryOne, toSqlBool } from '../sql-values';
import type { ThreadKind } from './thread-ids';
import { readThread, readThreads, type Thread } from './thread-rows';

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

/** The conversations, as screens list and change them. */
export class ThreadStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  getThread(id: string): Promise<Thread | undefined> {
    return readThread(this.database, id);
  }

  listThreads(query: ThreadQuery = {}): Promise<readonly Thread[]> {
    const { archived = false, limit = 200, until = Number.MAX_SAFE_INTEGER, kinds, text = '' } = query;
    const like = `%${escapeLike(text)}%`;
    // Filter, order and limit go into the subquery of `readThreads`, so the limit cuts off the
    // least recently active threads. The parameters follow the question marks: time, kinds, text,
    // limit. A condition that is left out must take its parameters with it.
    return readThreads(
      this.database,
      `WHERE archived_at IS ${archived ? 'NOT NULL' : 'NULL'} AND last_activity_at <= ?
          ${kinds ? `AND kind IN (${placeholders(kinds.length)})` : ''}
          ${text === '' ? '' : "AND (peer || ' ' || ifnull(display_name, '') || ' ' || ifnull(last_message_text, '')) LIKE ? ESCAPE '\\'"}
         ORDER BY last_activity_at DESC LIMIT ?`,
      [until, ...(kinds ?? []), ...(text === '' ? [] : [like]), limit],
    );
  }

  archivedCount(): Promise<number> {
    return queryNumber(this.database, 'SELECT count(*) FROM threads WHERE archived_at IS NOT NULL');
  }

  /** Muted threads don't count. */
  totalUnread(): Promise<number> {
    return queryNumber(this.database, 'SELECT sum(unread_count) FROM threads WHERE muted = 0');
  }

  /** How much is unread in the inbox, muted threads aside: in services, and in all the others. */
  async unreadInbox(): Promise<{ readonly services: number; readonly others: number }> {
    // The CASE has no ELSE, so other kinds give NULL, which `sum` passes over. With 3 unread in a
    // service, 4 in a direct thread and 2 in a net, `services` is 3, `every` 9 and `others` 6.
    const row = await queryOne(
      this.database,
      `SELECT sum(CASE kind WHEN 'service' THEN unread_count END) AS services, sum(unread_count) AS every
       FROM threads WHERE unread_count > 0 AND muted = 0 AND archived_at IS NULL`,
    );
    const services = numberOf(row?.services);
    return { services, others: numberOf(row?.every) - services };
  }

  /** A blank name, or none, shows the thread under its peer again. */
  async setThreadDisplayName(id: string, name: string | null): Promise<void> {
    // A name of blanks trims to an empty string, becomes null and so stores the peer. A name equal
    // to the peer is what `keepName` takes for none given.
    await this.database.execute('UPDATE threads SET display_name = coalesce(?, peer) WHERE id = ?', [
      name?.trim() || null,
      id,
    ]);
  }

  async setThreadMuted(id: string, muted: boolean): Promise<void> {
    await this.database.execute('UPDATE threads SET muted = ? WHERE id = ?', [toSqlBool(muted), id]);
  }

  async setThreadArchived(id: string, archived: boolean, at: number): Promise<void> {
    await this.database.execute('UPDATE threads SET archived_at = ? WHERE id = ?', [archived ? at : null, id]);
  }

  async markThreadRead(id: string, at: number): Promise<void> {
    // Messages read before keep their time. The condition is the one by which
    // `refreshThreadSummary` counts unread messages, so the zero set next agrees with a recount.
    await this.database.execute(
      "UPDATE messages SET read_at = ? WHERE thread_id = ? AND direction = 'in' AND read_at IS NULL",
      [at, id],
    );
    await this.database.execute('UPDATE threads SET unread_count = 0 WHERE id = ?', [id]);
  }

  async deleteThread(id: string): Promise<void> {
    await rememberDeletedThread(this.database, id);
    await this.database.execute('DELETE FROM messages WHERE thread_id = ?', [id]);
    await this.database.execute('DELETE FROM threads WHERE id = ?', [id]);
  }
}
