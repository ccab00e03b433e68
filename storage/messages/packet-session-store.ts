/*
 * Files the lines of connected packet sessions as rows of the messages table, in a thread for the
 * station at the other end. Both directions make sure of the thread, insert the row, note the
 * activity and read the row back, so the caller gets the message as it was stored. A sent line
 * starts as transmitted and leaves that state through one guarded update, which also serves to
 * fail the lines left over.
 */
import { type Callsign, formatCallsign } from '../../core';
import type { SqlDatabase } from '../sql';
import { textOf } from '../sql-values';
import { packetThreadId } from '../threads/thread-ids';
import { ensureThread, type Thread } from '../threads/thread-rows';
import { liveTime, noteActivity } from '../threads/thread-summary';
import type { DeliveryState } from './delivery-states';
import type { InboundFiling } from './message-inbound';
import { insertMessage, type Message, type MessageDirection, readBack, readMessage } from './message-rows';

/** A line of a connected packet session. */
export interface PacketLine {
  readonly id: string;
  readonly station: Callsign;
  readonly own: Callsign;
  readonly text: string;
  readonly at: number;
}

/** What was said in connected packet sessions. */
export class PacketSessionStore {
  private readonly database: SqlDatabase;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  async recordPacketInbound(line: PacketLine): Promise<InboundFiling> {
    const thread = await this.ensurePacketThread(line.station, line.at);
    const known = await readMessage(this.database, line.id);
    // A line that is stored already is answered before noteActivity, so its second arrival doesn't
    // mark the thread unread again.
    if (known) return { message: known, isNew: false };
    await this.insertPacketRow(thread.id, 'in', line);
    await noteActivity(this.database, thread.id, { at: line.at, preview: line.text, unread: true, live: true });
    return { message: await this.readBackLine(line), isNew: true };
  }

  async recordPacketOutbound(line: PacketLine): Promise<Message> {
    const thread = await this.ensurePacketThread(line.station, line.at);
    await this.insertPacketRow(thread.id, 'out', line);
    await noteActivity(this.database, thread.id, { at: line.at, preview: line.text, live: true });
    return this.readBackLine(line);
  }

  /** A line that was settled once doesn't change again. */
  async setPacketOutboundState(id: string, state: DeliveryState, at: number): Promise<void> {
    // The state in the condition lets the first outcome win: once a line is acked, a later failed
    // matches no row. Received lines have a null state and are never matched.
    await this.database.execute(
      `UPDATE messages SET state = ?, resolved_at = ?
       WHERE id = ? AND thread_id GLOB 'packet:*' AND state = 'transmitted'`,
      [state, at, id],
    );
  }

  /** Fails the lines that were still being sent when the app last stopped, and answers how many. */
  async failUnfinishedPacket(at: number): Promise<number> {
    // The plus sign keeps SQLite from reading all that was ever sent.
    const rows = await this.database.query(
      `SELECT id FROM messages
       WHERE thread_id GLOB 'packet:*' AND +direction = 'out' AND origin IS NULL AND state = 'transmitted'`,
    );
    // Goes through the guarded update, so a line that is settled while the loop runs keeps that
    // outcome; the answer is the number of rows found beforehand.
    for (const row of rows) await this.setPacketOutboundState(textOf(row.id), 'failed', at);
    return rows.length;
  }

  private ensurePacketThread(station: Callsign, at: number): Promise<Thread> {
    // Upper case keeps one thread per station: q0bbs and Q0BBS with SSID 1 both lead to
    // packet:Q0BBS-1.
    const peer = formatCallsign(station).toUpperCase();
    return ensureThread(
      this.database,
      { id: packetThreadId(peer), kind: 'packet', peer, displayName: null, at },
      `packet thread ${peer}`,
    );
  }

  private async insertPacketRow(threadId: string, direction: MessageDirection, line: PacketLine): Promise<void> {
    // A sent line counts as read from its own time on. A received one gets a null read_at, by
    // which markMessagesRead finds it later. Its place in the thread comes from liveTime, while
    // transmitted_at keeps the time of the line itself.
    const sent = direction === 'out';
    await insertMessage(
      this.database,
      {
        id: line.id,
        thread_id: threadId,
        direction,
        kind: 'packet',
        peer_call: line.station.call.toUpperCase(),
        peer_ssid: line.station.ssid,
        own_call: line.own.call.toUpperCase(),
        own_ssid: line.own.ssid,
        text: line.text,
        state: sent ? 'transmitted' : null,
        created_at: await liveTime(this.database, threadId, line.at),
        transmitted_at: sent ? line.at : null,
        read_at: sent ? line.at : null,
      },
      { ifNew: true },
    );
  }

  private readBackLine(line: PacketLine): Promise<Message> {
    return readBack(this.database, line.id, `packet line ${line.id} vanished immediately after insert`);
  }
}
