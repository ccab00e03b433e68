import { utf8Encode } from '../../core';
import { fnv1a32 } from '../../foundation/fnv-hash';
import { nextTurn } from '../../foundation/next-turn';
import { deleteInBatches } from '../batched-deletes';
import {
  deviceLabelOf,
  failureReasonOf,
  insertMessage,
  type MessageColumns,
  messageViaOf,
} from '../messages/message-rows';
import { slices } from '../slices';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import { fromSqlBool, numberOf, numberOrNull, placeholders, queryOne, textOf, textOrNull } from '../sql-values';
import { findSameMessage } from '../sync/message-matches';
import { deleteThreadIfEmpty, insertThread } from '../threads/thread-rows';
import type { BackupAttachment, BackupFile, BackupMessage, BackupThread } from './backup-file';
import type { BackupImportOptions, ImportCounts } from './backup-options';
import { tablePages } from './table-pages';

const THREADS_PER_STATEMENT = 100;
const MESSAGES_PER_TURN = 1000;

export async function exportConversations(database: SqlDatabase): Promise<Pick<BackupFile, 'threads' | 'messages'>> {
  const messages: BackupMessage[] = [];
  for await (const rows of tablePages(database, 'messages')) messages.push(...rows.map(messageEntry));
  // Last, since a message that comes meanwhile may begin a conversation, and without that none can be restored.
  const threads = await database.query('SELECT * FROM threads ORDER BY last_activity_at, id');
  messages.sort((a, b) => a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1));
  return { threads: threads.map(threadEntry), messages };
}

export async function importConversations(
  transaction: SqlDatabase,
  file: BackupFile,
  options: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  const { threads, messages } = file;
  if (options.mode === 'restore') {
    // Messages without their threads, or the other way round, are a damaged file: it must not cost the device's own.
    if (!threads || !messages) return;
    await deleteInBatches(transaction, 'messages', 'TRUE');
    await deleteInBatches(transaction, 'threads', 'TRUE');
  } else if (!threads && !messages) {
    return;
  }
  for (const thread of threads ?? []) await importThread(transaction, thread, counts);
  await importMessages(transaction, messages ?? [], options, counts);
  await recountThreads(transaction);
}

function threadEntry(row: SqlRow): BackupThread {
  return {
    id: textOf(row.id),
    kind: textOf(row.kind),
    peer: textOf(row.peer),
    displayName: textOrNull(row.display_name),
    lastActivityAt: numberOf(row.last_activity_at),
    muted: fromSqlBool(row.muted),
    archivedAt: numberOrNull(row.archived_at),
  };
}

function messageEntry(row: SqlRow): BackupMessage {
  return {
    id: textOf(row.id),
    threadId: textOf(row.thread_id),
    direction: row.direction === 'out' ? 'out' : 'in',
    kind: textOf(row.kind),
    peer: callsignText(row.peer_call, row.peer_ssid),
    own: callsignText(row.own_call, row.own_ssid),
    text: textOf(row.text),
    wireId: textOrNull(row.wire_id),
    state: textOrNull(row.state),
    attempts: numberOf(row.attempts),
    createdAt: numberOf(row.created_at),
    transmittedAt: numberOrNull(row.transmitted_at),
    digipeatedAt: numberOrNull(row.digipeated_at),
    resolvedAt: numberOrNull(row.resolved_at),
    groupId: textOrNull(row.group_id),
    partIndex: numberOrNull(row.part_index),
    partTotal: numberOrNull(row.part_total),
    readAt: numberOrNull(row.read_at),
    editedAt: numberOrNull(row.edited_at),
    transmittedVia: textOrNull(row.transmitted_via),
    digipeatedVia: textOrNull(row.digipeated_via),
    resolvedVia: textOrNull(row.resolved_via),
    cancelledAt: numberOrNull(row.cancelled_at),
    origin: row.origin === 'sync' || row.origin === 'relay' ? row.origin : null,
    sentBy: deviceLabelOf(row.sent_by),
    attachment: attachmentEntry(row),
    failureReason: failureReasonOf(row.failure_reason),
    tocall: textOrNull(row.tocall),
    via: messageViaOf(row.via),
  };
}

function attachmentEntry(row: SqlRow): BackupAttachment | null {
  const name = textOrNull(row.attachment_name);
  const text = textOrNull(row.attachment_text);
  const blob = textOrNull(row.attachment_blob);
  if (name === null || (text === null && blob === null)) return null;
  const kind = textOrNull(row.attachment_kind) ?? 'file';
  return { name, kind, bytes: numberOf(row.attachment_bytes), text, blob };
}

async function importThread(transaction: SqlDatabase, thread: BackupThread, counts: ImportCounts): Promise<void> {
  const { id, displayName } = thread;
  const known = await queryOne(transaction, 'SELECT peer, display_name FROM threads WHERE id = ?', [id]);
  if (!known) {
    await insertThread(transaction, { ...thread, at: thread.lastActivityAt });
    counts.threadsInserted++;
    return;
  }
  const hasOwnName = known.display_name !== null && known.display_name !== known.peer;
  if (displayName === null || hasOwnName || displayName === known.peer) return;
  await transaction.execute('UPDATE threads SET display_name = ? WHERE id = ?', [displayName, id]);
  counts.threadsUpdated++;
}

/** Unlike the recount of `ThreadStore`, this one shows a picture without a text as what it is: an empty text. */
async function recountThreads(transaction: SqlDatabase): Promise<void> {
  const threads = await transaction.query('SELECT id FROM threads');
  for (const rows of slices(threads, THREADS_PER_STATEMENT)) {
    await transaction.execute(
      `UPDATE threads SET
         unread_count =
           (SELECT count(*) FROM messages WHERE thread_id = threads.id AND direction = 'in' AND read_at IS NULL),
         last_activity_at =
           coalesce((SELECT max(created_at) FROM messages WHERE thread_id = threads.id), last_activity_at),
         last_message_text =
           (SELECT text FROM messages WHERE thread_id = threads.id ORDER BY created_at DESC, rowid DESC LIMIT 1)
       WHERE id IN (${placeholders(rows.length)})`,
      rows.map((row) => textOf(row.id)),
    );
  }
}

async function importMessages(
  transaction: SqlDatabase,
  messages: readonly BackupMessage[],
  options: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  const isRestore = options.mode === 'restore';
  const known = new Set<string>();
  const traces = new Set<string>();
  if (!isRestore) await readHeld(transaction, known, traces);
  const threadIds = new Set((await transaction.query('SELECT id FROM threads')).map((row) => textOf(row.id)));
  const perhapsEmpty = new Set<string>();
  for (const [index, message] of messages.entries()) {
    // Those that are here already take no statement, between which others would have their turn.
    if (index % MESSAGES_PER_TURN === 0) await nextTurn();
    if (!threadIds.has(message.threadId)) {
      const time = new Date(message.createdAt).toISOString();
      counts.issues.push({
        path: 'messages',
        message: `Message at ${time} belongs to thread "${message.threadId}", which is not in this file or on this device. Skipped.`,
      });
      continue;
    }
    const key = contentKey(message);
    const mayBeHere = !known.has(key) && (traces.has(message.id) || traces.has(sevenBits(message.text)));
    if (mayBeHere && (await isHere(transaction, message))) {
      known.add(key);
      perhapsEmpty.add(message.threadId);
    }
    if (!isRestore && known.has(key)) {
      counts.messagesSkipped++;
      continue;
    }
    known.add(key);
    const id = isRestore && message.id !== '' ? message.id : importedMessageId(key);
    const isNew = await insertMessage(transaction, columnsOf(message, id, options), { ifNew: true });
    if (isNew) counts.messagesInserted++;
    else counts.messagesSkipped++;
  }
  for (const id of perhapsEmpty) {
    // It may have stood empty before.
    if ((await deleteThreadIfEmpty(transaction, id)) && counts.threadsInserted > 0) counts.threadsInserted--;
  }
}

/** Whether this device has the message all the same: heard at another moment, or moved to another conversation since. */
async function isHere(transaction: SqlDatabase, message: BackupMessage): Promise<boolean> {
  const { peer, own } = partiesOf(message);
  const parties = { peerCall: peer.call, peerSsid: peer.ssid, ownCall: own.call, ownSsid: own.ssid };
  return (await findSameMessage(transaction, message.id, { ...message, ...parties })) !== undefined;
}

function columnsOf(message: BackupMessage, id: string, options: BackupImportOptions): MessageColumns {
  const isRestore = options.mode === 'restore';
  const wasLeftUnsent = isRestore && isUnsent(message);
  const { state, attachment } = message;
  const origin = !isRestore && message.direction === 'out' ? 'sync' : message.origin;
  const { peer, own } = partiesOf(message);
  return {
    id,
    thread_id: message.threadId,
    direction: message.direction,
    kind: message.kind,
    peer_call: peer.call,
    peer_ssid: peer.ssid,
    own_call: own.call,
    own_ssid: own.ssid,
    text: message.text,
    wire_id: message.wireId,
    state: wasLeftUnsent ? 'failed' : state,
    attempts: message.attempts,
    created_at: message.createdAt,
    transmitted_at: message.transmittedAt,
    digipeated_at: message.digipeatedAt,
    resolved_at: message.resolvedAt ?? (wasLeftUnsent ? options.now : null),
    group_id: message.groupId,
    part_index: message.partIndex,
    part_total: message.partTotal,
    packet_id: null,
    read_at: message.readAt,
    cancelled_at: message.cancelledAt,
    transmitted_via: message.transmittedVia,
    digipeated_via: message.digipeatedVia,
    resolved_via: message.resolvedVia,
    edited_at: message.editedAt,
    origin: wasLeftUnsent ? null : origin,
    sent_by: message.sentBy,
    attachment_name: attachment?.name ?? null,
    attachment_kind: attachment?.kind ?? null,
    attachment_text: attachment?.text ?? null,
    attachment_blob: attachment?.blob ?? null,
    attachment_bytes: attachment?.bytes ?? null,
    failure_reason: wasLeftUnsent ? 'restored' : state === 'failed' ? message.failureReason : null,
    tocall: message.tocall,
    via: message.via,
  };
}

function partiesOf({ threadId, peer, own }: BackupMessage) {
  // An e-mail's peer is an address, which may well end in a dash and a number.
  const isAddress = threadId.startsWith('email:');
  return { peer: isAddress ? { call: peer, ssid: 0 } : callsignParts(peer), own: callsignParts(own) };
}

/** A message that was still on its way when the file was written. Sending it now would surprise everybody. */
function isUnsent({ direction, threadId, origin, cancelledAt, state, wireId }: BackupMessage): boolean {
  const goesOnAir = !['app:', 'email:', 'packet:'].some((prefix) => threadId.startsWith(prefix));
  // Nobody answers an unnumbered message: once it was sent, there is nothing left to do.
  const awaitsAnswer = wireId !== null && (state === 'transmitted' || state === 'digipeated');
  const isUnderWay = state === 'queued' || awaitsAnswer;
  return direction === 'out' && goesOnAir && origin !== 'sync' && cancelledAt === null && isUnderWay;
}

/**
 * Notes the content of all messages on the device, and their ids and texts: whether it has a message that shares neither
 * with any needn't be asked, which would take longer than filing it.
 */
async function readHeld(transaction: SqlDatabase, known: Set<string>, traces: Set<string>): Promise<void> {
  const columns = 'id, direction, thread_id, own_call, own_ssid, peer_call, peer_ssid, created_at, text';
  for await (const rows of tablePages(transaction, 'messages', columns)) {
    for (const row of rows) {
      const text = textOf(row.text);
      known.add(
        contentKey({
          direction: row.direction === 'out' ? 'out' : 'in',
          threadId: textOf(row.thread_id),
          own: callsignText(row.own_call, row.own_ssid),
          peer: callsignText(row.peer_call, row.peer_ssid),
          createdAt: numberOf(row.created_at),
          text,
        }),
      );
      traces.add(textOf(row.id)).add(sevenBits(text));
    }
  }
}

/** The same for a text and for its copy from a TNC that cuts the eighth bit off. */
function sevenBits(text: string): string {
  return utf8Encode(text).replace(/[^\0-\x7f]/g, (byte) => String.fromCharCode(byte.charCodeAt(0) & 0x7f));
}

/** The same for the same message, whatever id each device gave it. */
function contentKey(
  message: Pick<BackupMessage, 'direction' | 'threadId' | 'own' | 'peer' | 'createdAt' | 'text'>,
): string {
  const { direction, threadId, own, peer, createdAt, text } = message;
  return [direction, threadId, own, peer, createdAt, text].join('\u0000');
}

function importedMessageId(key: string): string {
  return `imp:${fnv1a32(key).toString(16)}${fnv1a32(key, 0x1000193).toString(16)}`;
}

function callsignText(call: SqlValue | undefined, ssid: SqlValue | undefined): string {
  const number = numberOf(ssid);
  return number === 0 ? textOf(call) : `${textOf(call)}-${number}`;
}

function callsignParts(text: string): { readonly call: string; readonly ssid: number } {
  const [, call = text, ssid = '0'] = /^(.*)-(\d+)$/s.exec(text) ?? [];
  return { call: call.toUpperCase(), ssid: Number(ssid) };
}
