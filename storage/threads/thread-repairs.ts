import { formatCallsign, parseCallsign } from '../../core';
import { slices } from '../slices';
import type { SqlDatabase, SqlRow } from '../sql';
import { fromSqlBool, numberOf, numberOrNull, placeholders, textOf } from '../sql-values';
import type { ThreadFiling } from './thread-filing';
import { directThreadId, isServiceName, parseNetRelay, serviceThreadName, threadOwn } from './thread-ids';
import { deleteThreadIfEmpty, insertThread } from './thread-rows';
import { rebuildThreadCounters } from './thread-summary';

const THREADS_PER_QUERY = 25;

/** What another device has sent is moved by that one. Of what a merged backup brought, none takes care but this one. */
const MOVED_HERE = "(messages.origin IS NULL OR messages.id GLOB 'imp:*')";

export interface NetRefiling {
  /** Messages that moved into the thread of their net. */
  readonly moved: number;
  /** Net threads that lost a name which only repeated the net's. */
  readonly renamed: number;
  /** Copies of the station's own posts that were deleted. */
  readonly dropped: number;
}

/**
 * Messages are filed by the rules of their day: which callsigns are services, which identities keep conversations of
 * their own, whether a station's SSIDs share one. When those change, these move what is stored to where it would be
 * filed now. Each can run any number of times.
 */
export class ThreadRepairs {
  private readonly database: SqlDatabase;
  private readonly filing: ThreadFiling;

  constructor(filing: ThreadFiling) {
    this.database = filing.database;
    this.filing = filing;
  }

  /** Moves conversations with services out of direct threads, and answers how many. */
  async refileServiceThreads(): Promise<number> {
    const direct = await this.database.query("SELECT id, peer, muted FROM threads WHERE kind = 'direct'");
    const misplaced = direct.filter((thread) => isServiceName(textOf(thread.peer)));
    if (misplaced.length === 0) return 0;
    await this.database.transaction(async (transaction) => {
      for (const thread of misplaced) {
        const name = serviceThreadName(textOf(thread.peer));
        const id = `service:${name}`;
        await insertThread(transaction, {
          id,
          kind: 'service',
          peer: name,
          displayName: name,
          at: 0,
          muted: fromSqlBool(thread.muted),
        });
        await transaction.execute('UPDATE messages SET thread_id = ? WHERE thread_id = ?', [id, thread.id!]);
        await transaction.execute('DELETE FROM threads WHERE id = ?', [thread.id!]);
      }
      await rebuildThreadCounters(transaction);
    });
    return misplaced.length;
  }

  /** Moves posts to nets out of the direct threads of their writers. Stopped half-way, the next run goes on. */
  async refileNetThreads(): Promise<NetRefiling> {
    const emptied = new Set<string>();
    let moved = 0;
    for (const message of await relaysInDirectThreads(this.database, "+direction = 'in'")) {
      const post = parseNetRelay(textOf(message.text));
      if (!post) continue;
      const thread = await this.filing.ensureNetThread(post.group, numberOf(message.created_at));
      await this.database.execute('UPDATE messages SET thread_id = ?, text = ? WHERE id = ?', [
        thread.id,
        post.body,
        message.id!,
      ]);
      emptied.add(textOf(message.thread_id));
      moved++;
    }
    let dropped = 0;
    for (const message of await relaysInDirectThreads(this.database, "+direction = 'out' AND id GLOB 'hist:*'")) {
      if (!parseNetRelay(textOf(message.text))) continue;
      await this.database.execute('DELETE FROM messages WHERE id = ?', [message.id!]);
      emptied.add(textOf(message.thread_id));
      dropped++;
    }
    for (const id of emptied) await deleteThreadIfEmpty(this.database, id);
    const { changes: renamed } = await this.database.execute(
      "UPDATE threads SET display_name = NULL WHERE kind = 'net' AND display_name = '#' || peer",
    );
    if (moved + dropped > 0) await rebuildThreadCounters(this.database);
    return { moved, renamed, dropped };
  }

  /** Moves this device's own direct messages to the thread that their peer and identity call for, and counts them. */
  async refileDirectThreads(): Promise<number> {
    return this.database.transaction(async (transaction) => {
      const filing = this.filing.bound(transaction);
      const emptied = new Set<string>();
      let moved = 0;
      for await (const group of groupsInDirectThreads(transaction)) {
        const current = textOf(group.thread_id);
        const target = directThreadFor(filing, group);
        if (target.id === current) continue;
        await insertThread(transaction, {
          ...target,
          kind: 'direct',
          displayName: target.peer,
          at: 0,
          muted: fromSqlBool(group.muted),
          archivedAt: numberOrNull(group.archived_at),
        });
        await keepName(transaction, target.id, group);
        const { changes } = await transaction.execute(
          `UPDATE messages SET thread_id = ?
           WHERE thread_id = ? AND peer_call = ? AND peer_ssid = ? AND own_call = ? AND own_ssid = ? AND ${MOVED_HERE}`,
          [target.id, current, group.peer_call!, group.peer_ssid!, group.own_call!, group.own_ssid!],
        );
        emptied.add(current);
        moved += changes;
      }
      if (moved === 0) return 0;
      for (const id of emptied) await deleteThreadIfEmpty(transaction, id);
      await rebuildThreadCounters(transaction);
      return moved;
    });
  }
}

/** A name that the user gave goes along, unless the other conversation has one. */
async function keepName(database: SqlDatabase, threadId: string, { thread_name, thread_peer }: SqlRow): Promise<void> {
  if (thread_name === thread_peer || thread_name === undefined) return;
  await database.execute('UPDATE threads SET display_name = ? WHERE id = ? AND coalesce(display_name, peer) = peer', [
    thread_name,
    threadId,
  ]);
}

function directThreadFor(filing: ThreadFiling, group: SqlRow): { readonly id: string; readonly peer: string } {
  const peer = filing.threadPeer({ call: textOf(group.peer_call), ssid: numberOf(group.peer_ssid) });
  const own = { call: textOf(group.own_call), ssid: numberOf(group.own_ssid) };
  const threading = filing.threading(own);
  // Threads of an identity that was since removed from the settings stay its own.
  const apart = threading === null ? parseCallsign(threadOwn(textOf(group.thread_id)) ?? '') : own;
  return { id: directThreadId(peer, threading === 'merged' ? null : apart), peer: formatCallsign(peer) };
}

/** The plus signs keep SQLite from indexes that lead to most messages, one by one. */
function relaysInDirectThreads(database: SqlDatabase, condition: string): Promise<readonly SqlRow[]> {
  return database.query(
    `SELECT id, thread_id, text, created_at FROM messages
     WHERE +thread_id GLOB 'direct:*' AND text GLOB 'N:*' AND ${condition} ORDER BY created_at`,
  );
}

/**
 * The messages of this device in direct threads, one row for each thread, peer and identity. Some threads at a time: a
 * hundred thousand messages at once would hold up the links.
 */
async function* groupsInDirectThreads(database: SqlDatabase): AsyncGenerator<SqlRow> {
  const threads = await database.query("SELECT id FROM threads WHERE kind = 'direct'");
  for (const some of slices(threads, THREADS_PER_QUERY)) {
    yield* await database.query(
      `SELECT thread_id, peer_call, peer_ssid, own_call, own_ssid, threads.muted, threads.archived_at,
         threads.display_name AS thread_name, threads.peer AS thread_peer
       FROM messages JOIN threads ON threads.id = messages.thread_id
       WHERE thread_id IN (${placeholders(some.length)}) AND ${MOVED_HERE}
       GROUP BY thread_id, peer_call, peer_ssid, own_call, own_ssid`,
      some.map(({ id }) => id!),
    );
  }
}
