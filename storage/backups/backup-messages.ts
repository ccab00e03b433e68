/*
 * Translates messages between database rows and backup entries, in both directions. `messageEntry`
 * reads a row for export, and `messageColumns` builds the row for import, where the mode decides
 * about id, origin and state. Callsigns are one text in the file but a call and a number in the
 * table, so the two helpers at the end must stay each other's inverse. `contentKey` identifies a
 * message by its content, and the ids of merged messages are hashed from it.
 */
import { fnv1a32 } from '../../foundation/fnv-hash';
import { deviceLabelOf, failureReasonOf, type MessageColumns, messageViaOf } from '../messages/message-rows';
import type { SqlRow, SqlValue } from '../sql';
import { numberOf, numberOrNull, textOf, textOrNull } from '../sql-values';
import type { BackupAttachment, BackupMessage } from './backup-file';
import type { BackupImportOptions } from './backup-options';

/** A message as a backup has it. */
export function messageEntry(row: SqlRow): BackupMessage {
  // Values outside the file's types are narrowed here: a direction other than 'out' becomes 'in',
  // and an unknown origin becomes null. The row's `packet_id` is not carried along, so an import
  // writes null there.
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
  // A name alone makes no attachment; there must be a text or a blob too. An empty text still
  // counts as content, since the test is for null.
  if (name === null || (text === null && blob === null)) return null;
  const kind = textOrNull(row.attachment_kind) ?? 'file';
  return { name, kind, bytes: numberOf(row.attachment_bytes), text, blob };
}

export function messageColumns(message: BackupMessage, options: BackupImportOptions): MessageColumns {
  const isRestore = options.mode === 'restore';
  // This flag changes four columns together. A queued message without `resolvedAt`, restored when
  // `options.now` is 5000, becomes 'failed' with `resolved_at` 5000, origin null and reason
  // 'restored'. A `resolvedAt` from the file is kept.
  const wasLeftUnsent = isRestore && isUnsent(message);
  const { state, attachment } = message;
  // In a merge, outgoing messages are marked as 'sync', which `isUnsent` rules out, so a later
  // restore of them does not turn them into failed ones. Incoming messages keep the origin they
  // had.
  const origin = !isRestore && message.direction === 'out' ? 'sync' : message.origin;
  const { peer, own } = partiesOf(message);
  return {
    id: isRestore && message.id !== '' ? message.id : importedMessageId(message),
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

/** A message that was still on its way when the file was written. Sending it now would surprise everybody. */
function isUnsent({ direction, threadId, origin, cancelledAt, state, wireId }: BackupMessage): boolean {
  const goesOnAir = !['app:', 'email:', 'packet:'].some((prefix) => threadId.startsWith(prefix));
  // Nobody answers an unnumbered message: once it was sent, there is nothing left to do.
  const awaitsAnswer = wireId !== null && (state === 'transmitted' || state === 'digipeated');
  // A queued message counts with or without a number. A transmitted one counts with `wireId` "12",
  // but not with null.
  const isUnderWay = state === 'queued' || awaitsAnswer;
  return direction === 'out' && goesOnAir && origin !== 'sync' && cancelledAt === null && isUnderWay;
}

/**
 * Built from the content alone, so merging the same file twice gives a message the same id both
 * times. Changing the key's fields, their order or the hash arguments would give new ids to
 * messages imported earlier.
 */
function importedMessageId(message: BackupMessage): string {
  const key = contentKey(message);
  return `imp:${fnv1a32(key).toString(16)}${fnv1a32(key, 0x1000193).toString(16)}`;
}

/** The same for the same message, whatever id each device gave it. */
export function contentKey(
  message: Pick<BackupMessage, 'direction' | 'threadId' | 'own' | 'peer' | 'createdAt' | 'text'>,
): string {
  const { direction, threadId, own, peer, createdAt, text } = message;
  // The separator keeps field borders apart: without it, "ab" and "c" would give the same key as
  // "a" and "bc". State and read time are left out because they can differ between devices, but an
  // edited text does make another key.
  return [direction, threadId, own, peer, createdAt, text].join('\u0000');
}

export function partiesOf({ threadId, peer, own }: BackupMessage) {
  // An e-mail's peer is an address, which may well end in a dash and a number.
  const isAddress = threadId.startsWith('email:');
  return { peer: isAddress ? { call: peer, ssid: 0 } : callsignParts(peer), own: callsignParts(own) };
}

/**
 * Zero is not written out: "N0CALL" with 0 stays "N0CALL", and with 7 it becomes "N0CALL-7".
 */
export function callsignText(call: SqlValue | undefined, ssid: SqlValue | undefined): string {
  const number = numberOf(ssid);
  return number === 0 ? textOf(call) : `${textOf(call)}-${number}`;
}

/**
 * Splits at the last dash, and only if nothing but digits follows: "n0call-7" gives "N0CALL" and
 * 7, "AB-1-2" gives "AB-1" and 2. Without a match the defaults apply, so the whole text is the
 * call and the number is 0.
 */
function callsignParts(text: string): { readonly call: string; readonly ssid: number } {
  const [, call = text, ssid = '0'] = /^(.*)-(\d+)$/s.exec(text) ?? [];
  return { call: call.toUpperCase(), ssid: Number(ssid) };
}
