import { type BulletinAddressee, type Callsign, formatCallsign, parseBulletinAddressee } from '../../core';
import type { SqlDatabase, SqlValue } from '../sql';
import { queryNumber, queryOne } from '../sql-values';
import type { ThreadFiling } from '../threads/thread-filing';
import { netRouting, smsRouting, textHash } from '../threads/thread-ids';
import type { Thread } from '../threads/thread-rows';
import { liveTime, noteActivity, refreshThreadSummary } from '../threads/thread-summary';
import type { DeliveryEvidence, DeliveryState, DeliveryVia } from './delivery-states';
import {
  insertMessage,
  type Message,
  readBack,
  readMessage,
  readMessages,
  readMessagesOfThreads,
} from './message-rows';

export interface OutboundRecord {
  readonly id: string;
  readonly to: Callsign;
  readonly from: Callsign;
  /** As it goes on the air. */
  readonly text: string;
  readonly wireId: string | null;
  readonly createdAt: number;
  /** It is sent as an extra identity, whose conversations may be kept apart. */
  readonly separateThread?: boolean;
  /** It was written in the room of a group, which may have left the operator's list since. */
  readonly toGroup?: boolean;
  readonly groupId?: string;
  readonly part?: { readonly index: number; readonly total: number };
  /** A request to the device that holds the station, not a message of this one. */
  readonly relay?: boolean;
  /** The id of the relay request that this message carries out. */
  readonly replaces?: string;
}

/** One of the station's own messages as the back-end saw it pass. */
export interface HistoryOutbound {
  readonly to: Callsign;
  readonly from: Callsign;
  readonly text: string;
  readonly wireId: string | null;
  readonly createdAt: number;
  readonly ackedAt: number | null;
}

export interface DeliveryUpdate {
  readonly state: DeliveryState;
  readonly at: number;
  readonly attempts?: number;
  readonly transmittedVia?: DeliveryVia | null;
  readonly digipeatedVia?: DeliveryVia | null;
  readonly resolvedVia?: DeliveryVia | null;
}

interface OutboundRoute {
  readonly thread: Thread;
  readonly storedText: string;
  readonly bulletin: BulletinAddressee | null;
}

/** A message seen within this time of the same one filed here is that one. */
const SAME_MESSAGE_MS = 600_000;
const MESSAGES_PER_STEP = 10_000;

/** Files what the station sends, and what becomes of it. */
export class OutboundMessages {
  private readonly database: SqlDatabase;
  private readonly filing: ThreadFiling;

  constructor(filing: ThreadFiling) {
    this.database = filing.database;
    this.filing = filing;
  }

  async recordOutbound(record: OutboundRecord): Promise<Message> {
    const { id, to, from, text, separateThread = false } = record;
    const { thread, storedText, bulletin } = record.toGroup
      ? { thread: await this.filing.ensureGroupThread(to.call, record.createdAt), storedText: text, bulletin: null }
      : await this.outboundThread(to, from, text, record.createdAt, separateThread);
    const createdAt = await liveTime(this.database, thread.id, record.createdAt);
    if (bulletin && thread.muted) await this.database.execute('UPDATE threads SET muted = 0 WHERE id = ?', [thread.id]);
    const columns = {
      id,
      thread_id: thread.id,
      direction: 'out',
      kind: bulletin?.kind ?? 'message',
      peer_call: to.call,
      peer_ssid: to.ssid,
      own_call: from.call,
      own_ssid: from.ssid,
      text: storedText,
      wire_id: record.wireId,
      state: 'queued',
      created_at: createdAt,
      read_at: createdAt,
      group_id: record.groupId ?? null,
      part_index: record.part?.index ?? null,
      part_total: record.part?.total ?? null,
      origin: record.relay ? 'relay' : null,
    } as const;

    if (record.replaces === undefined) {
      await insertMessage(this.database, columns);
    } else {
      const request = await readMessage(this.database, record.replaces);
      await this.database.transaction(async (transaction) => {
        await insertMessage(transaction, columns);
        await transaction.execute("DELETE FROM messages WHERE id = ? AND origin = 'relay'", [record.replaces!]);
      });
      if (request && request.threadId !== thread.id) await refreshThreadSummary(this.database, request.threadId);
    }
    await noteActivity(this.database, thread.id, { at: createdAt, preview: storedText, live: true });
    return readBack(this.database, id, `outbound message ${id} vanished after insert`);
  }

  /** Files a message of the station's own callsign that this device didn't send; null when there is nothing to file. */
  async recordHistoryOutbound(record: HistoryOutbound): Promise<Message | null> {
    const { to, from, wireId, createdAt, ackedAt } = record;
    // A net's server sends every post on to each member under its writer's callsign.
    if (netRouting(to, record.text, false)) return null;
    const { thread, storedText, bulletin } = await this.outboundThread(to, from, record.text, createdAt, false);
    if (bulletin) return null;
    const known = await queryOne(
      this.database,
      `SELECT 1 FROM messages
       WHERE direction = 'out' AND peer_call = ? AND peer_ssid = ? AND created_at BETWEEN ? AND ?
         AND own_call = ? AND own_ssid = ? AND ${wireId === null ? 'wire_id IS NULL AND text = ?' : 'wire_id = ?'}
       LIMIT 1`,
      [
        to.call,
        to.ssid,
        createdAt - SAME_MESSAGE_MS,
        createdAt + SAME_MESSAGE_MS,
        from.call,
        from.ssid,
        wireId ?? storedText,
      ],
    );
    if (known) return null;

    const fate = historyFate(wireId, createdAt, ackedAt);
    const id = `hist:${formatCallsign(from)}:${formatCallsign(to)}:${createdAt}:${wireId ?? textHash(storedText)}`;
    await insertMessage(this.database, {
      id,
      thread_id: thread.id,
      direction: 'out',
      kind: 'message',
      peer_call: to.call,
      peer_ssid: to.ssid,
      own_call: from.call,
      own_ssid: from.ssid,
      text: storedText,
      wire_id: wireId,
      attempts: 1,
      created_at: createdAt,
      transmitted_at: createdAt,
      read_at: createdAt,
      via: 'server',
      ...fate,
    });
    await noteActivity(this.database, thread.id, {
      at: createdAt,
      preview: storedText,
      previewIfNewest: true,
      staysArchived: true,
    });
    return (await readMessage(this.database, id)) ?? null;
  }

  /**
   * Writes how far a message has come. The first time of each stage stays, but an outcome is that of the last try:
   * a failed message may be sent again, and arrive.
   */
  async updateDelivery(id: string, update: DeliveryUpdate): Promise<void> {
    const { state, at } = update;
    const isFinal = state === 'acked' || state === 'rejected' || state === 'failed';
    const resolvedAt = isFinal ? at : null;
    const resolvedVia = update.resolvedVia ?? null;
    await this.database.execute(
      `UPDATE messages SET
        state = ?, failure_reason = NULL, attempts = coalesce(?, attempts),
        transmitted_at = coalesce(transmitted_at, ?),
        digipeated_at = coalesce(digipeated_at, ?),
        resolved_at = CASE WHEN state IS ? THEN coalesce(resolved_at, ?) ELSE ? END,
        transmitted_via = coalesce(?, transmitted_via),
        digipeated_via = coalesce(?, digipeated_via),
        resolved_via = CASE WHEN state IS ? THEN coalesce(?, resolved_via) ELSE ? END
       WHERE id = ?`,
      [
        state,
        update.attempts ?? null,
        state === 'transmitted' ? at : null,
        state === 'digipeated' ? at : null,
        ...[state, resolvedAt, resolvedAt],
        update.transmittedVia ?? null,
        update.digipeatedVia ?? null,
        ...[state, resolvedVia, resolvedVia],
        id,
      ],
    );
  }

  /** Notes that the user stopped the sending of a message. */
  async recordStop(id: string, at: number): Promise<void> {
    await this.database.execute('UPDATE messages SET cancelled_at = ? WHERE id = ? AND cancelled_at IS NULL', [at, id]);
  }

  async clearStop(id: string): Promise<void> {
    await this.database.execute('UPDATE messages SET cancelled_at = NULL WHERE id = ?', [id]);
  }

  /** Adds what this device heard of a message that another of the user's devices sent; true when it was news. */
  async recordWitnessed(id: string, evidence: DeliveryEvidence): Promise<boolean> {
    const { digipeated, resolved } = evidence;
    let changed = 0;
    if (digipeated) {
      const { changes } = await this.database.execute(
        `UPDATE messages SET digipeated_at = ?, digipeated_via = ?,
          state = CASE WHEN state = 'transmitted' THEN 'digipeated' ELSE state END
         WHERE id = ? AND origin = 'sync' AND direction = 'out' AND digipeated_at IS NULL`,
        [digipeated.at, digipeated.via, id],
      );
      changed += changes;
    }
    if (resolved) {
      const { changes } = await this.database.execute(
        `UPDATE messages SET state = ?, resolved_at = ?, resolved_via = ?, failure_reason = NULL
         WHERE id = ? AND origin = 'sync' AND direction = 'out' AND wire_id IS NOT NULL
           AND (state IS NULL OR state NOT IN ('acked', 'rejected'))`,
        [resolved.state, resolved.at, resolved.via, id],
      );
      changed += changes;
    }
    return changed > 0;
  }

  /** The message that an answer with this number to a callsign belongs to, if the station has given it up. */
  async findGivenUp(peer: Callsign, own: Callsign, wireId: string): Promise<Message | null> {
    const [latest] = await readMessages(
      this.database,
      `WHERE direction = 'out' AND peer_call = ? AND peer_ssid = ? AND own_call = ? AND own_ssid = ?
         AND wire_id = ? AND via IS NULL
       ORDER BY created_at DESC LIMIT 1`,
      [peer.call, peer.ssid, own.call, own.ssid, wireId],
    );
    // Numbers come round again: it may answer a newer one, which another device has sent.
    return latest?.state === 'failed' && latest.origin === null ? latest : null;
  }

  /** The requests to the device that holds the station. */
  listRelays(): Promise<readonly Message[]> {
    return readMessages(this.database, "WHERE direction = 'out' AND origin = 'relay' ORDER BY created_at, id");
  }

  /**
   * What other devices sent and this one may still hear digipeated or acknowledged, also when they have given it up. What
   * failed for a noted reason was sent by none of them.
   */
  listWitnessable(since: number): Promise<readonly Message[]> {
    return readMessagesOfThreads(
      this.database,
      `threads.kind NOT IN ('app', 'email', 'packet') AND messages.direction = 'out' AND messages.origin = 'sync'
        AND messages.via IS NULL AND (messages.state IN ('queued', 'transmitted', 'digipeated')
          OR messages.state = 'failed' AND messages.failure_reason IS NULL)`,
      since,
    );
  }

  /** What the messaging service takes up again when it starts, messages that the user stopped among them. */
  async listPendingOutbound(): Promise<readonly Message[]> {
    const pending: Message[] = [];
    const last = await queryNumber(this.database, 'SELECT max(rowid) FROM messages');
    // No index leads to them, and looking through the messages of some years in one go would keep the links waiting.
    // The plus sign keeps SQLite from taking the index of all that was sent, at every step.
    for (let from = 0; from <= last; from += MESSAGES_PER_STEP) {
      const step = await readMessages(
        this.database,
        `WHERE rowid BETWEEN ? AND ?
          AND +direction = 'out' AND origin IS NULL AND via IS NULL AND state NOT IN ('acked', 'rejected', 'failed')
          AND thread_id NOT GLOB 'app:*' AND thread_id NOT GLOB 'email:*' AND thread_id NOT GLOB 'packet:*'`,
        [from, from + MESSAGES_PER_STEP - 1],
      );
      pending.push(...step);
    }
    return pending.sort((a, b) => a.createdAt - b.createdAt);
  }

  /** The thread that a message belongs to by its addressee and text. */
  private async outboundThread(
    to: Callsign,
    from: Callsign,
    text: string,
    at: number,
    separate: boolean,
  ): Promise<OutboundRoute> {
    const sms = smsRouting(formatCallsign(to), text);
    if (sms) return { thread: await this.filing.ensureSmsThread(sms.who, at), storedText: sms.body, bulletin: null };
    const net = netRouting(to, text, true);
    if (net) return { thread: await this.filing.ensureNetThread(net.group, at), storedText: net.body, bulletin: null };
    const bulletin = to.ssid === 0 ? parseBulletinAddressee(to.call) : null;
    return {
      thread: await this.filing.ensureAddresseeThread(to, at, separate ? from : null, bulletin),
      storedText: text,
      bulletin,
    };
  }
}

function historyFate(
  wireId: string | null,
  createdAt: number,
  ackedAt: number | null,
): Readonly<Record<string, SqlValue>> {
  if (wireId === null) return { state: 'transmitted' };
  if (ackedAt !== null) return { state: 'acked', resolved_at: ackedAt, resolved_via: 'is' };
  return { state: 'failed', resolved_at: createdAt, failure_reason: 'elsewhere' };
}
