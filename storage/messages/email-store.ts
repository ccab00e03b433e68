/*
 * Keeps e-mail as ordinary message rows in threads that are named after the other side's address.
 * A received mail is looked up by its id and then by its words, and only one that neither finds is
 * inserted and reported to its thread. A sent mail is inserted as queued without such a lookup,
 * and its state is then moved on by id. Mail left unfinished by an earlier run is failed through
 * that same update.
 */
import type { Callsign } from '../../core';
import type { SqlDatabase } from '../sql';
import { textOf } from '../sql-values';
import { emailAddressKey, emailThreadId } from '../threads/thread-ids';
import { ensureThread, type Thread } from '../threads/thread-rows';
import { liveTime, noteActivity } from '../threads/thread-summary';
import type { DeliveryState } from './delivery-states';
import type { InboundFiling } from './message-inbound';
import {
  insertMessage,
  type Message,
  type MessageDirection,
  readBack,
  readMessage,
  readMessages,
} from './message-rows';

export interface EmailRow {
  readonly id: string;
  readonly address: string;
  /** The whole mail as shown. */
  readonly text: string;
  readonly preview: string;
  readonly at: number;
  readonly own: Callsign;
}

/** E-mail that a gateway on the air carries. */
export class EmailStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  async recordEmailInbound(row: EmailRow): Promise<InboundFiling> {
    // This comes before the lookups because the one by words needs the thread's id.
    const thread = await this.ensureEmailThread(row.address, row.at);
    const missing = `email ${row.id} vanished immediately after insert`;
    const known = await readMessage(this.database, row.id);
    if (known) {
      if (known.text === row.text) return { message: known, isNew: false };
      // Only the text is replaced: the row keeps its time and its read mark, and the thread hears
      // of no new activity. What was read before holds the old text, hence the second read.
      await this.database.execute('UPDATE messages SET text = ? WHERE id = ?', [row.text, row.id]);
      return { message: await readBack(this.database, row.id, missing), isNew: false };
    }
    // The same mail can come a second time under another id.
    const [same] = await readMessages(this.database, "WHERE thread_id = ? AND direction = 'in' AND text = ? LIMIT 1", [
      thread.id,
      row.text,
    ]);
    // The words are compared within one address's thread and without a time limit, so the same
    // text from another address is still new.
    if (same) return { message: same, isNew: false };
    await this.insertEmailRow(thread.id, 'in', row);
    await noteActivity(this.database, thread.id, {
      at: row.at,
      preview: row.preview,
      previewIfNewest: true,
      unread: true,
    });
    return { message: await readBack(this.database, row.id, missing), isNew: true };
  }

  async recordEmailOutbound(row: EmailRow): Promise<Message> {
    const thread = await this.ensureEmailThread(row.address, row.at);
    // The time that comes back goes into the row, its read mark and the thread's activity alike,
    // so that the three agree.
    const at = await liveTime(this.database, thread.id, row.at);
    await this.insertEmailRow(thread.id, 'out', { ...row, at });
    await noteActivity(this.database, thread.id, { at, preview: row.preview });
    return readBack(this.database, row.id, `email ${row.id} vanished immediately after insert`);
  }

  async setEmailOutboundState(id: string, state: DeliveryState, at: number): Promise<void> {
    const isFinal = state === 'acked' || state === 'failed' || state === 'rejected';
    // The two coalesce calls run in opposite order: the first transmission time stays, the latest
    // final time wins, and a null changes neither. Transmitted at 10, failed at 20 and acked at 30
    // leaves 10 and 30. The GLOB keeps an id of any other kind of message from being touched.
    await this.database.execute(
      `UPDATE messages SET state = ?, transmitted_at = coalesce(transmitted_at, ?), resolved_at = coalesce(?, resolved_at)
       WHERE id = ? AND thread_id GLOB 'email:*'`,
      [state, state === 'queued' ? null : at, isFinal ? at : null, id],
    );
  }

  /** Fails the mail that was still being sent when the app last stopped, and answers how many. */
  async failUnfinishedEmail(at: number): Promise<number> {
    // The plus sign keeps SQLite from reading all that was ever sent.
    const rows = await this.database.query(
      `SELECT id FROM messages WHERE thread_id GLOB 'email:*' AND +direction = 'out' AND origin IS NULL
        AND state IN ('queued', 'transmitted', 'digipeated')`,
    );
    for (const row of rows) await this.setEmailOutboundState(textOf(row.id), 'failed', at);
    return rows.length;
  }

  private ensureEmailThread(address: string, at: number): Promise<Thread> {
    const peer = emailAddressKey(address);
    return ensureThread(
      this.database,
      { id: emailThreadId(address), kind: 'email', peer, displayName: null, at },
      `email thread ${address}`,
    );
  }

  /**
   * A received row has no state and starts unread; a sent one starts queued and counts as read
   * from its own time.
   */
  private async insertEmailRow(threadId: string, direction: MessageDirection, row: EmailRow): Promise<void> {
    await insertMessage(
      this.database,
      {
        id: row.id,
        thread_id: threadId,
        direction,
        kind: 'email',
        peer_call: emailAddressKey(row.address),
        peer_ssid: 0,
        own_call: row.own.call,
        own_ssid: row.own.ssid,
        text: row.text,
        state: direction === 'out' ? 'queued' : null,
        created_at: row.at,
        read_at: direction === 'out' ? row.at : null,
      },
      { ifNew: true },
    );
  }
}
