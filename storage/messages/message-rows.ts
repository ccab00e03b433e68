import { formatCallsign } from '../../core';
import type { SqlDatabase, SqlRow, SqlValue } from '../sql';
import { numberOf, numberOrNull, textOf, textOrNull } from '../sql-values';
import { utf8ByteLength } from '../threads/thread-ids';
import type { DeliveryState, DeliveryVia } from './delivery-states';

export type MessageDirection = 'in' | 'out';

export interface Message {
  readonly id: string;
  readonly threadId: string;
  readonly direction: MessageDirection;
  /** "message", "query", "bulletin" or "announcement" on APRS, "email", "packet", "app" or a word of the back-end. */
  readonly kind: string;
  /** The other side's callsign text; an address for e-mail. */
  readonly peer: string;
  /** Which of the station's callsigns sent it or was addressed. */
  readonly own: string;
  readonly text: string;
  /** The message number on the air. */
  readonly wireId: string | null;
  readonly state: DeliveryState | null;
  readonly attempts: number;
  readonly createdAt: number;
  readonly transmittedAt: number | null;
  readonly digipeatedAt: number | null;
  readonly resolvedAt: number | null;
  readonly transmittedVia: DeliveryVia | null;
  readonly digipeatedVia: DeliveryVia | null;
  readonly resolvedVia: DeliveryVia | null;
  /** When the user stopped its sending. */
  readonly cancelledAt: number | null;
  /** Shared by the parts of one long message. */
  readonly groupId: string | null;
  readonly partIndex: number | null;
  readonly partTotal: number | null;
  readonly packetId: number | null;
  readonly readAt: number | null;
  readonly editedAt: number | null;
  readonly origin: MessageOrigin | null;
  /** The label of the user's device that sent it. */
  readonly sentBy: string | null;
  readonly attachment: MessageAttachment | null;
  readonly failureReason: FailureReason | null;
  /** The destination call of the packet that brought it. */
  readonly tocall: string | null;
  readonly via: MessageVia | null;
}

/** A copy from another of the user's devices, or a request to the device that holds the station. */
type MessageOrigin = 'sync' | 'relay';
/** Left unsent by the restore of a backup, or sent by another program under the same callsign. */
export type FailureReason = 'restored' | 'elsewhere';
/** The back-end kept it while the station was away. */
export type MessageVia = 'server';

export interface MessageAttachment {
  readonly name: string;
  readonly kind: string;
  readonly bytes: number;
  /** The content, as long as it waits on this device to be uploaded. */
  readonly text: string | null;
  /** The back-end's id of the uploaded content. */
  readonly blob: string | null;
}

/** A message's columns; those left out are null or at their default. */
export interface MessageColumns {
  readonly id: string;
  readonly thread_id: string;
  readonly direction: 'in' | 'out';
  readonly kind: string;
  readonly peer_call: string;
  readonly peer_ssid: number;
  readonly own_call: string;
  readonly own_ssid: number;
  readonly text: string;
  readonly created_at: number;
  readonly [column: string]: SqlValue;
}

export const PICTURE_PREVIEW = '\u{1F4F7}';
export const MAX_DEVICE_LABEL_CHARS = 64;

export function messagePreview(text: string, hasPicture: boolean): string {
  return hasPicture && text.trim() === '' ? PICTURE_PREVIEW : text;
}

export function deviceLabelOf(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const label = value.replace(/[\u0000-\u001f\u007f]/g, ' ').trim();
  return label === '' ? null : label.slice(0, MAX_DEVICE_LABEL_CHARS);
}

export function failureReasonOf(value: unknown): FailureReason | null {
  return value === 'restored' || value === 'elsewhere' ? value : null;
}

export function messageViaOf(value: unknown): MessageVia | null {
  return value === 'server' ? value : null;
}

export function isRestoredUnsent(message: Pick<Message, 'state' | 'failureReason'>): boolean {
  return message.state === 'failed' && message.failureReason === 'restored';
}

export function messageOf(row: SqlRow): Message {
  return {
    id: textOf(row.id),
    threadId: textOf(row.thread_id),
    direction: textOf(row.direction) as MessageDirection,
    kind: textOf(row.kind),
    peer: formatCallsign({ call: textOf(row.peer_call), ssid: numberOf(row.peer_ssid) }),
    own: formatCallsign({ call: textOf(row.own_call), ssid: numberOf(row.own_ssid) }),
    text: textOf(row.text),
    wireId: textOrNull(row.wire_id),
    state: textOrNull(row.state) as DeliveryState | null,
    attempts: numberOf(row.attempts),
    createdAt: numberOf(row.created_at),
    transmittedAt: numberOrNull(row.transmitted_at),
    digipeatedAt: numberOrNull(row.digipeated_at),
    resolvedAt: numberOrNull(row.resolved_at),
    transmittedVia: viaOf(row.transmitted_via),
    digipeatedVia: viaOf(row.digipeated_via),
    resolvedVia: viaOf(row.resolved_via),
    cancelledAt: numberOrNull(row.cancelled_at),
    groupId: textOrNull(row.group_id),
    partIndex: numberOrNull(row.part_index),
    partTotal: numberOrNull(row.part_total),
    packetId: numberOrNull(row.packet_id),
    readAt: numberOrNull(row.read_at),
    editedAt: numberOrNull(row.edited_at),
    origin: row.origin === 'sync' || row.origin === 'relay' ? row.origin : null,
    sentBy: deviceLabelOf(row.sent_by),
    attachment: attachmentOf(row),
    failureReason: failureReasonOf(row.failure_reason),
    tocall: textOrNull(row.tocall),
    via: messageViaOf(row.via),
  };
}

/** The messages that the rest of the statement picks, in its order. */
export async function readMessages(
  database: SqlDatabase,
  rest: string,
  params: readonly SqlValue[] = [],
): Promise<Message[]> {
  return (await database.query(`SELECT * FROM messages ${rest}`, params)).map(messageOf);
}

/** Thread by thread: the messages since a time have an index in each thread, but none over all of them. */
export async function readMessagesOfThreads(
  database: SqlDatabase,
  condition: string,
  since: number,
): Promise<readonly Message[]> {
  const rows = await database.query(
    `SELECT messages.* FROM threads CROSS JOIN messages ON messages.thread_id = threads.id
     WHERE messages.created_at >= ? AND ${condition} ORDER BY messages.created_at`,
    [since],
  );
  return rows.map(messageOf);
}

export async function readMessage(database: SqlDatabase, id: string): Promise<Message | undefined> {
  return (await readMessages(database, 'WHERE id = ?', [id]))[0];
}

/** Reads a message that has just been written; `missing` is the error when it isn't there. */
export async function readBack(database: SqlDatabase, id: string, missing: string): Promise<Message> {
  const stored = await readMessage(database, id);
  if (!stored) throw new Error(missing);
  return stored;
}

/** Answers whether the message was new; with `ifNew`, one that is stored already stays as it is. */
export async function insertMessage(
  database: SqlDatabase,
  columns: MessageColumns,
  options: { readonly ifNew?: boolean } = {},
): Promise<boolean> {
  const names = Object.keys(columns);
  const { changes } = await database.execute(
    `INSERT INTO messages (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})
     ${options.ifNew ? 'ON CONFLICT (id) DO NOTHING' : ''}`,
    Object.values(columns),
  );
  return changes > 0;
}

/** Changes the columns that are given. */
export async function updateMessage(
  database: SqlDatabase,
  id: string,
  columns: Readonly<Record<string, SqlValue>>,
): Promise<void> {
  const set = Object.keys(columns).map((name) => `${name} = ?`);
  await database.execute(`UPDATE messages SET ${set.join(', ')} WHERE id = ?`, [...Object.values(columns), id]);
}

function attachmentOf(row: SqlRow): MessageAttachment | null {
  const name = textOrNull(row.attachment_name);
  const text = textOrNull(row.attachment_text);
  const blob = textOrNull(row.attachment_blob);
  if (name === null || (text === null && blob === null)) return null;
  return {
    name,
    kind: textOrNull(row.attachment_kind) ?? 'file',
    bytes: numberOrNull(row.attachment_bytes) ?? utf8ByteLength(text ?? ''),
    text,
    blob,
  };
}

export function viaOf(value: SqlValue | undefined): DeliveryVia | null {
  return textOrNull(value) as DeliveryVia | null;
}
