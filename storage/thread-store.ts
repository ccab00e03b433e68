import { type BulletinAddressee, type Callsign, formatCallsign, type PacketMessage } from '../core';
import { messagePreview, PICTURE_PREVIEW } from './message-rows';
import { slices } from './slices';
import type { SqlDatabase } from './sql';
import { escapeLike, numberOf, placeholders, queryNumber, queryOne, textOf, toSqlBool } from './sql-values';
import {
  directThreadId,
  groupThreadId,
  isServiceCallsign,
  netThreadId,
  serviceThreadName,
  smsThreadId,
  type ThreadKind,
} from './thread-ids';
import { insertThread, type NewThread, readThreads, type Thread } from './thread-rows';

/** How an extra identity holds its direct conversations; null for the station's own callsign. */
export type IdentityThreading = (own: Callsign) => 'separate' | 'merged' | null;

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

/** What the filing of messages goes by. */
interface FilingRules {
  readonly installId: string | null;
  /** The names of the configured message groups, in capitals. */
  readonly groups: ReadonlySet<string>;
  /** All SSIDs of a call share one direct thread. */
  readonly groupPeerSsids: boolean;
  readonly threading: IdentityThreading;
}

const RULES_AT_START: FilingRules = {
  installId: null,
  groups: new Set(),
  groupPeerSsids: false,
  threading: () => null,
};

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

/**
 * The conversations: into which one a message goes, and their summaries, which every filed message keeps up to date. The
 * stores of messages are built on this one.
 */
export class ThreadStore {
  readonly database: SqlDatabase;
  private rules: FilingRules;

  constructor(database: SqlDatabase, rules: FilingRules = RULES_AT_START) {
    this.database = database;
    this.rules = rules;
  }

  /** The same store inside a transaction, with the rules of this moment. */
  bound(transaction: SqlDatabase): ThreadStore {
    return new ThreadStore(transaction, this.rules);
  }

  setInstallId(installId: string): void {
    this.rules = { ...this.rules, installId };
  }

  setMessageGroups(names: readonly string[]): void {
    this.rules = { ...this.rules, groups: new Set(names.map((name) => name.toUpperCase())) };
  }

  setGroupPeerSsids(groupPeerSsids: boolean): void {
    this.rules = { ...this.rules, groupPeerSsids };
  }

  setIdentityThreading(threading: IdentityThreading): void {
    this.rules = { ...this.rules, threading };
  }

  async getThread(id: string): Promise<Thread | undefined> {
    return (await readThreads(this.database, 'WHERE id = ?', [id]))[0];
  }

  listThreads(query: ThreadQuery = {}): Promise<readonly Thread[]> {
    const { archived = false, limit = 200, until = Number.MAX_SAFE_INTEGER, kinds, text = '' } = query;
    const like = `%${escapeLike(text)}%`;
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
    const row = await queryOne(
      this.database,
      `SELECT sum(CASE kind WHEN 'service' THEN unread_count END) AS services, sum(unread_count) AS every
       FROM threads WHERE unread_count > 0 AND muted = 0 AND archived_at IS NULL`,
    );
    const services = numberOf(row?.services);
    return { services, others: numberOf(row?.every) - services };
  }

  /** Answers the thread, made when its id is new. One that exists keeps its name, its mute and its archive. */
  ensureThread(
    id: string,
    kind: ThreadKind,
    peer: string,
    displayName: string | null,
    at: number,
    options: { readonly muted?: boolean } = {},
  ): Promise<Thread> {
    return this.ensure({ id, kind, peer, displayName, at, muted: options.muted }, `thread ${id}`);
  }

  /** The thread of a message that names no other: by bulletin group, by service, or by its sender. */
  ensureThreadFor(
    message: Pick<PacketMessage, 'kind' | 'bulletinGroup'>,
    source: Callsign,
    at: number,
    own: Callsign | null,
  ): Promise<Thread> {
    if (message.kind === 'bulletin' || message.kind === 'announcement') {
      return this.ensureBulletinThread(message.bulletinGroup, at);
    }
    if (isServiceCallsign(source)) return this.ensureServiceThread(formatCallsign(source), at);
    return this.ensureDirectThread(source, at, own);
  }

  /** The same for a message that goes out: by bulletin group, message group or service, or by its addressee. */
  ensureAddresseeThread(
    to: Callsign,
    at: number,
    own: Callsign | null,
    bulletin: BulletinAddressee | null,
  ): Promise<Thread> {
    if (bulletin) return this.ensureBulletinThread(bulletin.group, at);
    if (to.ssid === 0 && this.rules.groups.has(to.call)) return this.ensureGroupThread(to.call, at);
    if (isServiceCallsign(to)) return this.ensureServiceThread(formatCallsign(to), at);
    return this.ensureDirectThread(to, at, own);
  }

  ensureDirectThread(peer: Callsign, at: number, own: Callsign | null): Promise<Thread> {
    const station = this.threadPeer(peer);
    const apart = own && this.rules.threading(own) !== 'merged' ? own : null;
    const name = formatCallsign(station);
    return this.ensureThread(directThreadId(station, apart), 'direct', name, name, at);
  }

  ensureServiceThread(name: string, at: number): Promise<Thread> {
    const service = serviceThreadName(name);
    return this.ensureThread(`service:${service}`, 'service', service, service, at);
  }

  ensureBulletinThread(group: string | undefined, at: number): Promise<Thread> {
    return group
      ? this.ensureThread(`bulletin:${group}`, 'bulletin', group, `Bulletins: ${group}`, at)
      : this.ensureThread('bulletin:general', 'bulletin', 'general', 'Bulletins', at);
  }

  ensureGroupThread(name: string, at: number): Promise<Thread> {
    const group = name.toUpperCase();
    return this.ensureThread(groupThreadId(group), 'group', group, group, at);
  }

  ensureNetThread(name: string, at: number): Promise<Thread> {
    const id = netThreadId(name);
    return this.ensure({ id, kind: 'net', peer: name, displayName: null, at }, `net thread ${id}`);
  }

  openNetThread(name: string, at: number): Promise<Thread> {
    return this.ensureNetThread(name.toUpperCase(), at);
  }

  async openGroupRooms(names: readonly string[], at: number): Promise<void> {
    for (const name of names) await this.ensureGroupThread(name, at);
  }

  /** A blank name, or none, shows the thread under its peer again. */
  async setThreadDisplayName(id: string, name: string | null): Promise<void> {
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
    await this.database.execute(
      "UPDATE messages SET read_at = ? WHERE thread_id = ? AND direction = 'in' AND read_at IS NULL",
      [at, id],
    );
    await this.database.execute('UPDATE threads SET unread_count = 0 WHERE id = ?', [id]);
  }

  async deleteThread(id: string): Promise<void> {
    await this.database.execute('DELETE FROM messages WHERE thread_id = ?', [id]);
    await this.database.execute('DELETE FROM threads WHERE id = ?', [id]);
  }

  /** Works a thread's summary out again after messages were read or deleted. */
  async refreshThreadSummary(threadId: string): Promise<void> {
    const newest = await queryOne(
      this.database,
      `SELECT text, created_at, attachment_blob FROM messages
       WHERE thread_id = ? ORDER BY created_at DESC, rowid DESC LIMIT 1`,
      [threadId],
    );
    const unread = await queryNumber(
      this.database,
      "SELECT count(*) FROM messages WHERE thread_id = ? AND direction = 'in' AND read_at IS NULL",
      [threadId],
    );
    await this.database.execute(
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
  async rebuildThreadCounters(): Promise<void> {
    const ids = (await this.database.query('SELECT id FROM threads ORDER BY id')).map((row) => textOf(row.id));
    for (const slice of slices(ids, THREADS_PER_STATEMENT)) {
      await this.database.execute(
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

  /** Stands in the ids of messages, so that those of the user's devices never meet. */
  get installId(): string {
    if (this.rules.installId === null) {
      throw new Error('MessageStore used before AprsStore.open() — no install id to mint message ids with');
    }
    return this.rules.installId;
  }

  ensureSmsThread(who: string, at: number): Promise<Thread> {
    return this.ensureThread(smsThreadId(who), 'sms', who, who, at);
  }

  /** `name` is what the error calls the thread when it can't be read back. */
  async ensure(thread: NewThread, name: string): Promise<Thread> {
    await insertThread(this.database, thread);
    const stored = await this.getThread(thread.id);
    if (!stored) throw new Error(`${name} vanished immediately after insert`);
    return stored;
  }

  /** When something that happens now happens, as the thread has it: after all that it holds already. */
  async liveTime(threadId: string, at: number): Promise<number> {
    const newest = await queryOne(this.database, 'SELECT max(created_at) AS at FROM messages WHERE thread_id = ?', [
      threadId,
    ]);
    return Math.max(at, numberOf(newest?.at));
  }

  async noteActivity(threadId: string, activity: ThreadActivity): Promise<void> {
    const { at, preview, previewIfNewest = false, unread = false, live = false, staysArchived = false } = activity;
    await this.database.execute(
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
    await this.database.execute('UPDATE threads SET archived_at = NULL WHERE id = ? AND archived_at IS NOT NULL', [
      threadId,
    ]);
  }

  threading(own: Callsign): 'separate' | 'merged' | null {
    return this.rules.threading(own);
  }

  /** The station that a direct thread is named after. */
  threadPeer(peer: Callsign): Callsign {
    return this.rules.groupPeerSsids ? { call: peer.call, ssid: 0 } : { call: peer.call, ssid: peer.ssid };
  }
}
