/*
 * Files three kinds of conversation in the shared message and thread tables: app mail, e-mail and
 * packet sessions. Recording follows one path: ensure the thread, insert the row, note the
 * activity on the thread, read the row back. Incoming mail and lines are first looked up by id, so
 * that a repeat leaves the unread count alone. Later calls move outgoing rows through their
 * delivery states, and conditions on the state or thread id in the SQL decide which rows a call
 * may touch.
 */
import { type Callsign, formatCallsign } from '../core';
import type { DeliveryState } from './delivery-states';
import type { InboundFiling } from './message-inbound';
import { OutboundMessages } from './message-outbound';
import { type Message, type MessageDirection, messageOf, messagePreview, type Thread } from './message-rows';
import { queryOne, textOf } from './sql-values';
import {
  appMailServerId,
  appThreadId,
  emailAddressKey,
  emailThreadId,
  packetThreadId,
  utf8ByteLength,
} from './thread-ids';

/** A mail of the makers' back-end. */
export interface AppMailInbound {
  /** The mailbox: "support" or "news". */
  readonly thread: string;
  /**
   * Becomes part of the local row id, through which repeats, edits, deletions and read marks find
   * the mail.
   */
  readonly serverId: number;
  readonly kind: string;
  /** The user's own words, as the back-end mirrors them to each of the user's devices. */
  readonly mine?: boolean;
  readonly text: string;
  /**
   * Used both as the creation time of the message and as the time of activity in its thread.
   */
  readonly sentAt: number;
  readonly receivedAt?: number;
  /**
   * Stored with the mail, so a later edit must be newer than this to be applied.
   */
  readonly editedAt?: number | null;
  /**
   * Describes the file and names its blob. Unlike an outgoing attachment, it brings no content
   * along.
   */
  readonly attachment?: {
    readonly name: string;
    readonly kind: string;
    readonly bytes: number;
    readonly blob: string;
  } | null;
}

export interface AppMailOutbound {
  readonly thread: string;
  readonly text: string;
  /**
   * Goes into the row id and into wire_id. The back-end's confirmation is matched against wire_id.
   */
  readonly clientId: string;
  readonly createdAt: number;
  /**
   * The content itself is kept in the row. Its size is worked out from the text, so the caller
   * gives none.
   */
  readonly attachment?: { readonly name: string; readonly kind: string; readonly text: string } | null;
}

/**
 * Carries the full new text, not a difference. The time decides between two edits that arrive in
 * the wrong order.
 */
export interface AppMailEdit {
  readonly serverId: number;
  readonly text: string;
  readonly editedAt: number;
}

/**
 * One shape for both directions. The id serves as the row id unchanged, and the address may come
 * as typed: thread id and peer are derived from it.
 */
export interface EmailRow {
  readonly id: string;
  readonly address: string;
  /** The whole mail as shown. */
  readonly text: string;
  /**
   * What the thread list shows. It goes to the thread alone and is not stored with the message.
   */
  readonly preview: string;
  readonly at: number;
  readonly own: Callsign;
}

/** A line of a connected packet session. */
export interface PacketLine {
  /**
   * Serves as the row id, so an incoming line that arrives again under the same id is not filed
   * twice.
   */
  readonly id: string;
  readonly station: Callsign;
  readonly own: Callsign;
  readonly text: string;
  readonly at: number;
}

/** Stands where other messages have callsigns. */
const APP_CALL = { peer_call: 'APP', peer_ssid: 0, own_call: 'APP', own_ssid: 0 } as const;

/** The name stands first in an index, after the direction; a station could have it too. */
const APP_MAIL = "peer_call = 'APP' AND peer_ssid = 0 AND thread_id GLOB 'app:*'";

/** Conversations that are no APRS messages but read like them: app mail, e-mail and packet sessions. */
export class MailMessages extends OutboundMessages {
  // ---- App mail

  openAppThread(name: string, at: number): Promise<Thread> {
    const id = appThreadId(name);
    // Of the app threads, "news" is the one opened as muted.
    return this.ensure(
      { id, kind: 'app', peer: name, displayName: null, at, muted: name === 'news' },
      `app thread ${id}`,
    );
  }

  /**
   * A mail already on file is answered as it stands, even if the text now differs. Changed words
   * come in through applyAppMailEdit.
   */
  async recordAppMailInbound(mail: AppMailInbound): Promise<InboundFiling> {
    const thread = await this.openAppThread(mail.thread, mail.sentAt);
    const id = this.serverMailId(mail.serverId);
    const known = await this.getMessage(id);
    if (known) return { message: known, isNew: false };
    const mine = mail.mine === true;
    // A mirrored mail of the user's own has already reached the back-end, so it is filed as
    // outgoing and acked. It therefore never shows up among the pending mail.
    await this.insertMessage(
      {
        id,
        thread_id: thread.id,
        direction: mine ? 'out' : 'in',
        kind: mail.kind,
        ...APP_CALL,
        text: mail.text,
        state: mine ? 'acked' : null,
        created_at: mail.sentAt,
        edited_at: mail.editedAt ?? null,
        attachment_name: mail.attachment?.name ?? null,
        attachment_kind: mail.attachment?.kind ?? null,
        attachment_blob: mail.attachment?.blob ?? null,
        attachment_bytes: mail.attachment?.bytes ?? null,
      },
      { ifNew: true },
    );
    // Reached for new mail only; otherwise a repeat would raise the unread count again. The user's
    // own words add nothing to that count and leave an archived thread archived.
    await this.noteActivity(thread.id, {
      at: mail.sentAt,
      preview: messagePreview(mail.text, Boolean(mail.attachment)),
      unread: !mine,
      staysArchived: mine,
    });
    return { message: await this.readBack(id, `app mail ${id} vanished immediately after insert`), isNew: true };
  }

  async recordAppMailOutbound(mail: AppMailOutbound): Promise<Message> {
    const thread = await this.openAppThread(mail.thread, mail.createdAt);
    // Built from the install id and the client id, so recording the same client id twice on this
    // device names the same row. The prefix keeps it apart from mail that clearAppMailFromServer
    // deletes.
    const id = `aout:${this.installId}:${mail.clientId}`;
    const { attachment } = mail;
    // The read time is set at once, since the user's own words are not unread. The size counts
    // UTF-8 bytes, not characters: "Grüße" gives 7.
    await this.insertMessage(
      {
        id,
        thread_id: thread.id,
        direction: 'out',
        kind: 'app',
        ...APP_CALL,
        text: mail.text,
        wire_id: mail.clientId,
        state: 'queued',
        created_at: mail.createdAt,
        read_at: mail.createdAt,
        attachment_name: attachment?.name ?? null,
        attachment_kind: attachment?.kind ?? null,
        attachment_text: attachment?.text ?? null,
        attachment_bytes: attachment ? utf8ByteLength(attachment.text) : null,
      },
      { ifNew: true },
    );
    await this.noteActivity(thread.id, { at: mail.createdAt, preview: mail.text });
    return this.readBack(id, `app mail ${id} vanished after insert`);
  }

  /**
   * Oldest first, so that mail can be sent in the order it was written. A mail leaves this list
   * when resolveAppMailOutbound acknowledges it.
   */
  async listAppMailPending(): Promise<readonly Message[]> {
    const rows = await this.database.query(
      `SELECT * FROM messages
       WHERE direction = 'out' AND ${APP_MAIL} AND state = 'queued' ORDER BY created_at`,
    );
    return rows.map(messageOf);
  }

  /** The back-end has the mails with these ids. */
  async resolveAppMailOutbound(clientIds: readonly string[], at: number): Promise<void> {
    // Unknown ids match no row, and an empty list does nothing. The condition on "queued" makes a
    // second confirmation harmless: a mail resolved at 9 keeps that time when 10 comes in.
    for (const clientId of clientIds) {
      await this.database.execute(
        `UPDATE messages SET state = 'acked', resolved_at = coalesce(resolved_at, ?)
         WHERE direction = 'out' AND ${APP_MAIL} AND wire_id = ? AND state = 'queued'`,
        [at, clientId],
      );
    }
  }

  /**
   * Asks for a stored attachment text, which inlineAppMailAttachment removes. An upload that
   * finishes after the folding therefore can't put a blob on a mail without an attachment.
   */
  async markAppMailAttachmentUploaded(id: string, blob: string): Promise<void> {
    await this.database.execute(
      'UPDATE messages SET attachment_blob = ? WHERE id = ? AND attachment_text IS NOT NULL',
      [blob, id],
    );
  }

  /** Folds an attachment that the back-end doesn't take into the text of the waiting mail. */
  async inlineAppMailAttachment(id: string, text: string): Promise<void> {
    // The given text replaces the old one whole, so the caller must already have joined the mail's
    // words and the attachment's. All attachment columns are emptied together, or the row would
    // still seem to have a file. A mail no longer queued stays as it was sent.
    await this.database.execute(
      `UPDATE messages SET text = ?, attachment_name = NULL, attachment_kind = NULL, attachment_text = NULL,
        attachment_blob = NULL, attachment_bytes = NULL
       WHERE id = ? AND state = 'queued'`,
      [text, id],
    );
  }

  /**
   * Covers both directions: files received from the back-end and the user's own uploaded ones. A
   * blob that several messages share is listed once.
   */
  async appMailAttachmentBlobs(): Promise<readonly string[]> {
    const rows = await this.database.query(
      `SELECT DISTINCT attachment_blob FROM messages WHERE thread_id GLOB 'app:*' AND attachment_blob IS NOT NULL`,
    );
    return rows.map((row) => textOf(row.attachment_blob));
  }

  /**
   * The bound itself is left out: with 99, a mail read at 100 is listed and one read at 99 is not.
   * Unread mail has no read time and fails the comparison.
   */
  async listAppMailReadSince(at: number): Promise<readonly Message[]> {
    const rows = await this.database.query(
      `SELECT * FROM messages WHERE direction = 'in' AND ${APP_MAIL} AND read_at > ? ORDER BY read_at`,
      [at],
    );
    return rows.map(messageOf);
  }

  /**
   * Changes the message and, where it still shows the old words, the preview of its thread.
   */
  async applyAppMailEdit(edit: AppMailEdit): Promise<void> {
    const message = await this.getMessage(this.serverMailId(edit.serverId));
    // An edit for an unknown mail is dropped. So is one with the same time as the stored edit:
    // after an edit at 5, another at 5 has no effect. A mail never edited takes the first that
    // comes.
    if (!message || (message.editedAt !== null && message.editedAt >= edit.editedAt)) return;
    await this.database.execute('UPDATE messages SET text = ?, edited_at = ? WHERE id = ?', [
      edit.text,
      edit.editedAt,
      message.id,
    ]);
    // The message was read before the update, so message.text still holds the old words. A preview
    // that differs from them, such as that of another message or the sign for a picture, is left
    // alone.
    await this.database.execute('UPDATE threads SET last_message_text = ? WHERE id = ? AND last_message_text = ?', [
      edit.text,
      message.threadId,
      message.text,
    ]);
  }

  /**
   * Reaches mail that came from the back-end. Mail written on this device has another kind of row
   * id and can't be hit.
   */
  deleteAppMailMessage(serverId: number): Promise<void> {
    return this.deleteMessage(this.serverMailId(serverId));
  }

  /** The back-end's ids of unread mail, newest first. */
  async listAppMailUnread(limit = 100): Promise<readonly number[]> {
    const rows = await this.database.query(
      `SELECT id FROM messages WHERE direction = 'in' AND ${APP_MAIL} AND read_at IS NULL
       ORDER BY created_at DESC LIMIT ?`,
      [limit],
    );
    // A row id that yields no back-end number is dropped after the limit was applied, so the list
    // can be shorter than the limit even when more mail is unread.
    return rows.map((row) => appMailServerId(textOf(row.id))).filter((id) => id !== null);
  }

  async markAppMailRead(serverIds: readonly number[], at: number): Promise<void> {
    await this.markMessagesRead(
      serverIds.map((serverId) => this.serverMailId(serverId)),
      at,
    );
  }

  /** Drops what came from the back-end, so that it can be fetched anew. Mail still to be sent stays. */
  async clearAppMailFromServer(): Promise<void> {
    // The id prefix decides, not the direction: mirrored mail of the user's own goes too, while
    // mail written here stays, whether sent or waiting.
    await this.database.execute("DELETE FROM messages WHERE thread_id GLOB 'app:*' AND id GLOB 'ain:*'");
    // The rows were deleted directly, past the thread's counters. These are counted anew
    // afterwards, or the threads would still report unread mail that is gone.
    await this.rebuildThreadCounters();
  }

  // ---- E-mail

  async recordEmailInbound(row: EmailRow): Promise<InboundFiling> {
    // Comes before the lookups, because the search for the same words is limited to this thread.
    const thread = await this.ensureEmailThread(row.address, row.at);
    const missing = `email ${row.id} vanished immediately after insert`;
    const known = await this.getMessage(row.id);
    if (known) {
      // Same id and same words: nothing to write. With other words the stored text is replaced,
      // but the mail still isn't new, so the unread count stays.
      if (known.text === row.text) return { message: known, isNew: false };
      await this.database.execute('UPDATE messages SET text = ? WHERE id = ?', [row.text, row.id]);
      return { message: await this.readBack(row.id, missing), isNew: false };
    }
    // The same mail can come a second time under another id.
    const same = await queryOne(
      this.database,
      "SELECT * FROM messages WHERE thread_id = ? AND direction = 'in' AND text = ? LIMIT 1",
      [thread.id, row.text],
    );
    if (same) return { message: messageOf(same), isNew: false };
    await this.insertEmailRow(thread.id, 'in', row);
    // Only a mail found neither by its id nor by its words gets here and counts as unread.
    await this.noteActivity(thread.id, { at: row.at, preview: row.preview, previewIfNewest: true, unread: true });
    return { message: await this.readBack(row.id, missing), isNew: true };
  }

  /**
   * The row starts as queued. From then on setEmailOutboundState moves it, found by the same id.
   */
  async recordEmailOutbound(row: EmailRow): Promise<Message> {
    const thread = await this.ensureEmailThread(row.address, row.at);
    await this.insertEmailRow(thread.id, 'out', row);
    await this.noteActivity(thread.id, { at: row.at, preview: row.preview });
    return this.readBack(row.id, `email ${row.id} vanished immediately after insert`);
  }

  async setEmailOutboundState(id: string, state: DeliveryState, at: number): Promise<void> {
    // States that settle the outcome. The others pass null below, which leaves a stored outcome
    // time as it is.
    const isFinal = state === 'acked' || state === 'failed' || state === 'rejected';
    // The two coalesce calls run in opposite order on purpose: the first transmission time stays,
    // the latest outcome time wins. Transmitted at 10, failed at 20 and acked at 30 gives 10 and
    // 30. Setting "queued" adds no transmission time.
    await this.database.execute(
      `UPDATE messages SET state = ?, transmitted_at = coalesce(transmitted_at, ?), resolved_at = coalesce(?, resolved_at)
       WHERE id = ? AND thread_id GLOB 'email:*'`,
      [state, state === 'queued' ? null : at, isFinal ? at : null, id],
    );
  }

  /** Fails the mail that was still being sent when the app last stopped, and answers how many. */
  async failUnfinishedEmail(at: number): Promise<number> {
    // Here and below, the plus sign keeps SQLite from reading all that was ever sent.
    const rows = await this.database.query(
      `SELECT id FROM messages WHERE thread_id GLOB 'email:*' AND +direction = 'out' AND origin IS NULL
        AND state IN ('queued', 'transmitted', 'digipeated')`,
    );
    // Goes through the ordinary state change, so the outcome time is set by the same rules. Rows
    // with an origin were left out by the query.
    for (const row of rows) await this.setEmailOutboundState(textOf(row.id), 'failed', at);
    return rows.length;
  }

  ensureEmailThread(address: string, at: number): Promise<Thread> {
    const peer = emailAddressKey(address);
    return this.ensure(
      { id: emailThreadId(address), kind: 'email', peer, displayName: null, at },
      `email thread ${address}`,
    );
  }

  /**
   * The callsign column of the peer holds the address key here, with SSID 0. Outgoing mail counts
   * as read from the start, while incoming mail has neither a state nor a read time.
   */
  async insertEmailRow(threadId: string, direction: MessageDirection, row: EmailRow): Promise<void> {
    await this.insertMessage(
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

  // ---- Packet sessions

  async recordPacketInbound(line: PacketLine): Promise<InboundFiling> {
    const thread = await this.ensurePacketThread(line.station, line.at);
    // A repeated line must leave before the activity is noted, or it would raise the unread count
    // again.
    const known = await this.getMessage(line.id);
    if (known) return { message: known, isNew: false };
    await this.insertPacketRow(thread.id, 'in', line);
    await this.noteActivity(thread.id, { at: line.at, preview: line.text, unread: true, live: true });
    return { message: await this.readBackLine(line), isNew: true };
  }

  /**
   * A packet line has no waiting stage: it is stored as transmitted, the one state that
   * setPacketOutboundState will change.
   */
  async recordPacketOutbound(line: PacketLine): Promise<Message> {
    const thread = await this.ensurePacketThread(line.station, line.at);
    await this.insertPacketRow(thread.id, 'out', line);
    await this.noteActivity(thread.id, { at: line.at, preview: line.text, live: true });
    return this.readBackLine(line);
  }

  /** A line that was settled once doesn't change again. */
  async setPacketOutboundState(id: string, state: DeliveryState, at: number): Promise<void> {
    // The condition on the state keeps the first outcome. A line acked at 10 ignores a failure at
    // 20, unlike e-mail, where a later report wins.
    await this.database.execute(
      `UPDATE messages SET state = ?, resolved_at = ?
       WHERE id = ? AND thread_id GLOB 'packet:*' AND state = 'transmitted'`,
      [state, at, id],
    );
  }

  /** Fails the lines that were still being sent when the app last stopped, and answers how many. */
  async failUnfinishedPacket(at: number): Promise<number> {
    const rows = await this.database.query(
      `SELECT id FROM messages
       WHERE thread_id GLOB 'packet:*' AND +direction = 'out' AND origin IS NULL AND state = 'transmitted'`,
    );
    // Each row found is still "transmitted", which is what the state change demands.
    for (const row of rows) await this.setPacketOutboundState(textOf(row.id), 'failed', at);
    return rows.length;
  }

  ensurePacketThread(station: Callsign, at: number): Promise<Thread> {
    // Upper case keeps one station in one thread however it was typed: q0bbs with SSID 1 becomes
    // packet:Q0BBS-1.
    const peer = formatCallsign(station).toUpperCase();
    return this.ensure(
      { id: packetThreadId(peer), kind: 'packet', peer, displayName: null, at },
      `packet thread ${peer}`,
    );
  }

  async insertPacketRow(threadId: string, direction: MessageDirection, line: PacketLine): Promise<void> {
    const sent = direction === 'out';
    // The creation time comes from liveTime and may differ from the line's own time, which is kept
    // for transmission and reading. Callsigns are stored in upper case to match the thread's peer.
    await this.insertMessage(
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
        created_at: await this.liveTime(threadId, line.at),
        transmitted_at: sent ? line.at : null,
        read_at: sent ? line.at : null,
      },
      { ifNew: true },
    );
  }

  /**
   * Shared by both directions, so that a row missing after the insert is reported in the same
   * words.
   */
  private readBackLine(line: PacketLine): Promise<Message> {
    return this.readBack(line.id, `packet line ${line.id} vanished immediately after insert`);
  }

  /**
   * The one place that builds these ids. Lookups, edits, deletions and read marks must agree on
   * the form, and clearAppMailFromServer relies on the prefix.
   */
  private serverMailId(serverId: number): string {
    return `ain:${this.installId}:${serverId}`;
  }
}
