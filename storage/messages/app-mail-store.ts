/*
 * Files mail exchanged with the back-end as ordinary rows of the messages table, in threads of
 * kind "app". Incoming mail gets an id built from the install id and the server's number, outgoing
 * mail one built from the install id and the client's id, so filing the same mail again finds the
 * same row. Outgoing mail starts as queued, may have its attachment uploaded or folded into the
 * text, and leaves the queue once the back-end is known to have it. Statements that change rows
 * directly must also keep the thread's preview and counters in step.
 */
import type { SqlDatabase } from '../sql';
import { textOf } from '../sql-values';
import { appMailServerId, appThreadId, utf8ByteLength } from '../threads/thread-ids';
import { ensureThread, type Thread } from '../threads/thread-rows';
import { noteActivity, rebuildThreadCounters } from '../threads/thread-summary';
import type { InboundFiling } from './message-inbound';
import { insertMessage, type Message, messagePreview, readBack, readMessage, readMessages } from './message-rows';
import type { MessageStore } from './message-store';

/** A mail of the makers' back-end. */
export interface AppMailInbound {
  /** The mailbox: "support" or "news". */
  readonly thread: string;
  readonly serverId: number;
  readonly kind: string;
  /** The user's own words, as the back-end mirrors them to each of the user's devices. */
  readonly mine?: boolean;
  readonly text: string;
  /**
   * Becomes the row's creation time, and is also one of the values by which a copy from a backup
   * is recognised.
   */
  readonly sentAt: number;
  readonly receivedAt?: number;
  readonly editedAt?: number | null;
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
   * Kept as the row's wire id, by which the mail is found again when the back-end confirms it.
   */
  readonly clientId: string;
  readonly createdAt: number;
  /**
   * The content itself is kept in the row; its size is counted from it in UTF-8 bytes.
   */
  readonly attachment?: { readonly name: string; readonly kind: string; readonly text: string } | null;
}

export interface AppMailEdit {
  readonly serverId: number;
  readonly text: string;
  readonly editedAt: number;
}

/** Stands where other messages have callsigns. */
const APP_CALL = { peer_call: 'APP', peer_ssid: 0, own_call: 'APP', own_ssid: 0 } as const;

/** The name stands first in an index, after the direction; a station could have it too. */
const APP_MAIL = "peer_call = 'APP' AND peer_ssid = 0 AND thread_id GLOB 'app:*'";

/** Mail between the user and the makers. */
export class AppMailStore {
  private readonly database: SqlDatabase;
  private readonly messages: MessageStore;
  /**
   * Asked each time an id is built or matched. Server mail is looked up under the current install
   * id, so rows filed under another one aren't found by their number.
   */
  private readonly installId: () => string;

  constructor(database: SqlDatabase, messages: MessageStore, installId: () => string) {
    this.database = database;
    this.messages = messages;
    this.installId = installId;
  }

  openAppThread(name: string, at: number): Promise<Thread> {
    const id = appThreadId(name);
    return ensureThread(
      this.database,
      { id, kind: 'app', peer: name, displayName: null, at, muted: name === 'news' },
      `app thread ${id}`,
    );
  }

  /**
   * A copy from a backup is matched by thread, time, direction and text and takes the id used
   * here, so the lookup after it finds it. Rows that already carry this install's prefix are left
   * out: two mails with the same words and time keep their own ids. This has to come before the
   * lookup, or the copy would be filed a second time.
   */
  async recordAppMailInbound(mail: AppMailInbound): Promise<InboundFiling> {
    const thread = await this.openAppThread(mail.thread, mail.sentAt);
    const id = this.serverMailId(mail.serverId);
    const mine = mail.mine === true;
    // A backup may have brought it here, under the id that another device gave it.
    await this.database.execute(
      `UPDATE OR IGNORE messages SET id = ?
       WHERE thread_id = ? AND created_at = ? AND direction = ? AND text = ?
         AND (id GLOB 'ain:*' OR id GLOB 'imp:*') AND id NOT GLOB ?`,
      [id, thread.id, mail.sentAt, mine ? 'out' : 'in', mail.text, `ain:${this.installId()}:*`],
    );
    const known = await readMessage(this.database, id);
    // Returning here keeps a repeated delivery from counting as unread again or bringing its
    // thread out of the archive.
    if (known) return { message: known, isNew: false };
    await insertMessage(
      this.database,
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
    await noteActivity(this.database, thread.id, {
      at: mail.sentAt,
      preview: messagePreview(mail.text, Boolean(mail.attachment)),
      unread: !mine,
      staysArchived: mine,
    });
    return {
      message: await readBack(this.database, id, `app mail ${id} vanished immediately after insert`),
      isNew: true,
    };
  }

  async recordAppMailOutbound(mail: AppMailOutbound): Promise<Message> {
    const thread = await this.openAppThread(mail.thread, mail.createdAt);
    // The same client id gives the same row id, so a repeated call adds no second row, while equal
    // words under another client id are a mail of their own.
    const id = `aout:${this.installId()}:${mail.clientId}`;
    const { attachment } = mail;
    await insertMessage(
      this.database,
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
    await noteActivity(this.database, thread.id, { at: mail.createdAt, preview: mail.text });
    return readBack(this.database, id, `app mail ${id} vanished after insert`);
  }

  listAppMailPending(): Promise<readonly Message[]> {
    return readMessages(
      this.database,
      `WHERE direction = 'out' AND ${APP_MAIL} AND state = 'queued' ORDER BY created_at`,
    );
  }

  /** The back-end has the mails with these ids. */
  async resolveAppMailOutbound(clientIds: readonly string[], at: number): Promise<void> {
    for (const clientId of clientIds) {
      // Only queued mail changes, so a repeated confirmation keeps the first time, and ids that
      // match nothing are passed over.
      await this.database.execute(
        `UPDATE messages SET state = 'acked', resolved_at = coalesce(resolved_at, ?)
         WHERE direction = 'out' AND ${APP_MAIL} AND wire_id = ? AND state = 'queued'`,
        [at, clientId],
      );
    }
  }

  async markAppMailAttachmentUploaded(id: string, blob: string): Promise<void> {
    // The condition on the text leaves out mail whose attachment has been folded in meanwhile: a
    // late upload can't give it a blob again.
    await this.database.execute(
      'UPDATE messages SET attachment_blob = ? WHERE id = ? AND attachment_text IS NOT NULL',
      [blob, id],
    );
  }

  /** Folds an attachment that the back-end doesn't take into the text of the waiting mail. */
  async inlineAppMailAttachment(id: string, text: string): Promise<void> {
    // All five attachment columns are emptied together, so the mail reads back as having none.
    // Mail that is no longer queued keeps its text and attachment.
    await this.database.execute(
      `UPDATE messages SET text = ?, attachment_name = NULL, attachment_kind = NULL, attachment_text = NULL,
        attachment_blob = NULL, attachment_bytes = NULL
       WHERE id = ? AND state = 'queued'`,
      [text, id],
    );
  }

  async appMailAttachmentBlobs(): Promise<readonly string[]> {
    // Covers both directions: blobs that came with incoming mail and those noted after an upload.
    // One shared by several mails is listed once.
    const rows = await this.database.query(
      `SELECT DISTINCT attachment_blob FROM messages WHERE thread_id GLOB 'app:*' AND attachment_blob IS NOT NULL`,
    );
    return rows.map((row) => textOf(row.attachment_blob));
  }

  listAppMailReadSince(at: number): Promise<readonly Message[]> {
    return readMessages(this.database, `WHERE direction = 'in' AND ${APP_MAIL} AND read_at > ? ORDER BY read_at`, [at]);
  }

  async applyAppMailEdit(edit: AppMailEdit): Promise<void> {
    const message = await readMessage(this.database, this.serverMailId(edit.serverId));
    // An edit with the same time as the stored one is dropped, as is one for a mail that isn't
    // here. With 5 stored, 5 is ignored and 6 is applied.
    if (!message || (message.editedAt !== null && message.editedAt >= edit.editedAt)) return;
    await this.database.execute('UPDATE messages SET text = ?, edited_at = ? WHERE id = ?', [
      edit.text,
      edit.editedAt,
      message.id,
    ]);
    // The preview changes only while it still shows the old words, so editing an earlier mail
    // leaves a later one's preview alone. The message was read before the update above, so its
    // text is still the old one.
    await this.database.execute('UPDATE threads SET last_message_text = ? WHERE id = ? AND last_message_text = ?', [
      edit.text,
      message.threadId,
      message.text,
    ]);
  }

  deleteAppMailMessage(serverId: number): Promise<void> {
    return this.messages.deleteMessage(this.serverMailId(serverId));
  }

  /** The back-end's ids of unread mail, newest first. */
  async listAppMailUnread(limit = 100): Promise<readonly number[]> {
    const rows = await this.database.query(
      `SELECT id FROM messages WHERE direction = 'in' AND ${APP_MAIL} AND read_at IS NULL
       ORDER BY created_at DESC LIMIT ?`,
      [limit],
    );
    // Ids that yield no server number are dropped after the limit has been applied, so the list
    // can be shorter than the limit even when more mail is unread.
    return rows.map((row) => appMailServerId(textOf(row.id))).filter((id) => id !== null);
  }

  async markAppMailRead(serverIds: readonly number[], at: number): Promise<void> {
    await this.messages.markMessagesRead(
      serverIds.map((serverId) => this.serverMailId(serverId)),
      at,
    );
  }

  /** Drops what came from the back-end, so that it can be fetched anew. Mail still to be sent stays. */
  async clearAppMailFromServer(): Promise<void> {
    // Matches the prefix under any install id. Outgoing mail has another prefix and stays, whether
    // queued or acknowledged. The rows go without their threads being told, hence the rebuilding
    // of the counters afterwards.
    await this.database.execute("DELETE FROM messages WHERE thread_id GLOB 'app:*' AND id GLOB 'ain:*'");
    await rebuildThreadCounters(this.database);
  }

  /**
   * Every lookup by server number goes through here, and the clearing, the unread list and the
   * backup match rely on this form. Mail 17 of install "x" becomes "ain:x:17".
   */
  private serverMailId(serverId: number): string {
    return `ain:${this.installId()}:${serverId}`;
  }
}
