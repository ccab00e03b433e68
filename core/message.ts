import { formatAddressee } from './callsign';
import type { PacketMessage, TelemetryDefinition } from './packet';
import { parseTelemetryDefinition } from './telemetry';
import { decodeWireText, trimWireText, truncateUtf8, utf8Encode, utf8Length } from './wire-text';

/** The longest message text, in bytes, that every station takes. */
export const MAX_MESSAGE_TEXT = 67;
/** The longest message text, in bytes, for stations that take more. */
export const MAX_LONG_MESSAGE_TEXT = 200;
export const MAX_MESSAGE_ID = 5;
/** Bulletins are numbered from 0 to 9. */
export const BULLETIN_SLOTS = 10;

const ADDRESSEE_END = 10;
/** Room for " (99/99)". */
const COUNTER_SIZE = 8;
/** In bytes. */
const LONGEST_CHARACTER = 4;
const MESSAGE_IDS = 36 * 36;

const ANSWER = /^(ack|rej)([A-Za-z0-9]{1,5})(\}[A-Za-z0-9]{0,5})?$/;

interface ParsedMessage {
  readonly message: PacketMessage | null;
  readonly errors: readonly string[];
  readonly definition?: TelemetryDefinition;
}

export interface BulletinAddressee {
  readonly kind: 'bulletin' | 'announcement';
  /** 0 to 9, for bulletins. */
  readonly id?: number;
  readonly group?: string;
}

interface MessageOptions {
  readonly addressee: string;
  readonly text: string;
  readonly messageId?: string;
  /** The text limit in bytes, held to 67 to 200; 67 unless given. */
  readonly maxText?: number;
  /** Shows the receiver that this station understands acknowledgements inside messages. */
  readonly replyAckCapable?: boolean;
}

interface SplitOptions {
  /** As in `MessageOptions`. */
  readonly maxText?: number;
  /** Whether the parts of a long text are numbered; true unless given. */
  readonly counters?: boolean;
  /** What every part begins with. */
  readonly opening?: string;
}

/** Reads a payload that begins with ":". */
export function parseMessage(payload: string): ParsedMessage {
  if (!payload.startsWith(':')) return { message: null, errors: ['not a message payload'] };
  const errors: string[] = [];
  let addresseeEnd = ADDRESSEE_END;
  if (payload[ADDRESSEE_END] !== ':') {
    addresseeEnd = payload.indexOf(':', 1);
    if (addresseeEnd < 0) return { message: null, errors: ['missing addressee terminator ":"'] };
    errors.push(`addressee field is ${addresseeEnd - 1} chars, expected ${ADDRESSEE_END - 1}`);
  }
  const addressee = trimWireText(payload.slice(1, addresseeEnd)).toUpperCase();
  if (addressee === '') return { message: null, errors: [...errors, 'empty addressee'] };

  const body = withoutLineEnds(payload.slice(addresseeEnd + 1));
  const answer = parseAnswer(body, addressee);
  if (answer) return { message: answer, errors };

  const { wireText, ...ids } = splitMessageId(body, errors);
  if (wireText.length > MAX_MESSAGE_TEXT) {
    errors.push(`message text is ${wireText.length} bytes, exceeds ${MAX_MESSAGE_TEXT}`);
  }
  const text = decodeWireText(wireText);

  const bulletin = parseBulletinAddressee(addressee);
  if (bulletin) {
    const message: PacketMessage = {
      kind: bulletin.kind,
      addressee,
      text,
      ...(ids.messageId !== undefined && { messageId: ids.messageId }),
      ...(bulletin.id !== undefined && { bulletinId: bulletin.id }),
      ...(bulletin.group !== undefined && { bulletinGroup: bulletin.group }),
    };
    return { message, errors };
  }
  const definition = parseTelemetryDefinition(text);
  if (definition) return { message: { kind: 'telemetry', addressee, text, ...ids }, errors, definition };
  return { message: { kind: text.startsWith('?') ? 'query' : 'message', addressee, text, ...ids }, errors };
}

/** What kind of bulletin an addressee stands for, or null when it is somebody's name. */
export function parseBulletinAddressee(addressee: string): BulletinAddressee | null {
  const match = /^BLN(?:([0-9])|[A-Z])/.exec(addressee);
  if (!match) return null;
  const group = addressee.slice(match[0].length).trim();
  return {
    ...(match[1] === undefined ? { kind: 'announcement' } : { kind: 'bulletin', id: Number(match[1]) }),
    ...(group !== '' && { group }),
  };
}

/** Whether a station that receives this text takes it for an acknowledgement or a rejection. */
export function isAnswerText(text: string): boolean {
  return ANSWER.test(text);
}

/** Takes out what would end a message early or could not be shown at the other end. */
export function sanitizeMessageText(text: string): string {
  return text.replace(/[\r\n]+/g, ' ').replace(/[{|~\x00-\x1f\x7f]/g, '');
}

export function encodeMessage(options: MessageOptions): string {
  const { addressee, text, messageId, maxText, replyAckCapable } = options;
  const id = messageId ? `{${messageId.slice(0, MAX_MESSAGE_ID)}${replyAckCapable ? '}' : ''}` : '';
  return `:${formatAddressee(addressee)}:${encodeText(text, textLimit(maxText))}${id}`;
}

export function encodeAck(addressee: string, messageId: string, replyAckCapable = false): string {
  return `:${formatAddressee(addressee)}:ack${messageId.slice(0, MAX_MESSAGE_ID)}${replyAckCapable ? '}' : ''}`;
}

export function encodeRej(addressee: string, messageId: string): string {
  return `:${formatAddressee(addressee)}:rej${messageId.slice(0, MAX_MESSAGE_ID)}`;
}

export function encodeBulletin(bulletinId: number, text: string, group = ''): string {
  const id = Math.min(Math.max(Math.trunc(bulletinId), 0), 9);
  return `:${formatAddressee(`BLN${id}${group}`)}:${encodeText(text, MAX_MESSAGE_TEXT)}`;
}

/** Cuts a text into the parts that it is sent in. */
export function splitMessageText(text: string, options: SplitOptions = {}): string[] {
  const parts = cutIntoParts(text, options);
  if (parts.length < 2 || options.counters === false) return parts;
  return parts.map((part, index) => `${part} (${index + 1}/${parts.length})`);
}

/** How many parts a text takes and how many bytes the last one has left. */
export function splitMessageInfo(text: string, options: SplitOptions = {}): { count: number; freeBytes: number } {
  const parts = cutIntoParts(text, options);
  const size = parts.length > 1 ? partSize(options) : textLimit(options.maxText);
  return { count: parts.length, freeBytes: size - utf8Length(parts.at(-1) ?? '') };
}

/** The two characters that stand for a message's running number. */
export function nextMessageId(counter: number): string {
  const number = ((counter % MESSAGE_IDS) + MESSAGE_IDS) % MESSAGE_IDS;
  return number.toString(36).toUpperCase().padStart(2, '0');
}

function withoutLineEnds(text: string): string {
  let end = text.length;
  while (end > 0 && (text[end - 1] === '\r' || text[end - 1] === '\n')) end--;
  return text.slice(0, end);
}

function parseAnswer(text: string, addressee: string): PacketMessage | null {
  const match = ANSWER.exec(text);
  if (!match) return null;
  const answer: PacketMessage = { kind: match[1] as 'ack' | 'rej', addressee, text: '', messageId: match[2]! };
  return match[3] === undefined ? answer : { ...answer, supportsReplyAck: true };
}

interface SplitMessage extends Pick<PacketMessage, 'messageId' | 'replyAck' | 'supportsReplyAck'> {
  readonly wireText: string;
}

function splitMessageId(body: string, errors: string[]): SplitMessage {
  const brace = body.lastIndexOf('{');
  if (brace < 0) return { wireText: body };
  const wireText = body.slice(0, brace);
  const [id = '', ...afterBrace] = body.slice(brace + 1).split('}');
  if (id === '') errors.push('empty message id after "{"');
  else if (id.length > MAX_MESSAGE_ID) errors.push(`message id "${id}" exceeds ${MAX_MESSAGE_ID} chars; truncating`);
  const replyAck = afterBrace.join('}');
  return {
    wireText,
    ...(id !== '' && { messageId: id.slice(0, MAX_MESSAGE_ID) }),
    ...(replyAck !== '' && { replyAck }),
    ...(afterBrace.length > 0 && { supportsReplyAck: true }),
  };
}

function encodeText(text: string, maxBytes: number): string {
  return utf8Encode(truncateUtf8(sanitizeMessageText(text), maxBytes));
}

function textLimit(maxText: number | undefined): number {
  if (maxText === undefined || !Number.isFinite(maxText)) return MAX_MESSAGE_TEXT;
  return Math.min(Math.max(Math.trunc(maxText), MAX_MESSAGE_TEXT), MAX_LONG_MESSAGE_TEXT);
}

function partSize({ maxText, counters }: SplitOptions): number {
  return textLimit(maxText) - (counters === false ? 0 : COUNTER_SIZE);
}

function cutIntoParts(text: string, options: SplitOptions): string[] {
  let rest = sanitizeMessageText(text).trim();
  if (rest === '') return [];
  const { opening = '' } = options;
  if (utf8Length(opening + rest) <= textLimit(options.maxText)) return [opening + rest];
  // However long the opening, every part takes the text further.
  const size = Math.max(partSize(options) - utf8Length(opening), LONGEST_CHARACTER);
  const parts: string[] = [];
  while (rest !== '') {
    const fitting = truncateUtf8(rest, size);
    const blank = fitting === rest ? -1 : fitting.lastIndexOf(' ');
    const cut = blank > 0 ? blank : fitting.length;
    parts.push(opening + rest.slice(0, cut).trimEnd());
    rest = rest.slice(cut).trimStart();
  }
  return parts;
}
