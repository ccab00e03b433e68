import { isRecord } from '../foundation/json';
import { type ExperimentStates, parseExperimentStates } from '../foundation/reports/experiment-arms';
import { filledText, isFiniteNumber, textsOf } from '../foundation/state/stored-values';
import { appMailServerId, appMailThread, type Message, utf8ByteLength } from '../storage';

// The mailbox that the app shares with its makers: what one exchange with the back-end carries, and what is remembered
// between two of them.

type AppMailThread = 'support' | 'news';

/** Not translated: support answers under this name. */
export function appThreadLabel(thread: string): string {
  return thread === 'news' ? "What's new" : 'Quilvane Support';
}

const CLIENT_ID_CHARS = '0123456789abcdefghijklmnopqrstuvwxyz';

/** Names a mail until the back-end has stored it, so that it is stored once however often it is sent. */
export function newClientId(now: number, random: () => number): string {
  const chars = Array.from({ length: 16 }, () => CLIENT_ID_CHARS[Math.floor(random() * CLIENT_ID_CHARS.length)]);
  return `${now.toString(36)}-${chars.join('')}`;
}

/** Pictures of the back-end have names of this form alone, which also makes them safe as file names. */
export function isPictureBlob(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{32}\.(png|jpg|webp)$/.test(value);
}

// ---- What is remembered between two exchanges.

export interface AppMailState {
  /** How far into the mailbox this install has read. */
  readonly cursor: number;
  readonly nextPollAt: number;
  /** The back-end knows of everything that was read up to then. */
  readonly readReportedAt: number;
  readonly editSeenAt: number;
  /** Whose mail it is: that of this install alone, or that of an account and all its devices. */
  readonly scope?: string;
}

export const DEFAULT_APP_MAIL_STATE: AppMailState = { cursor: 0, nextPollAt: 0, readReportedAt: 0, editSeenAt: 0 };

const ALONE_SCOPE = 'install';

export function parseAppMailState(json: unknown): AppMailState | null {
  if (!isRecord(json)) return null;
  const number = (value: unknown) => (isFiniteNumber(value) && value >= 0 ? value : 0);
  return {
    cursor: number(json.cursor),
    nextPollAt: number(json.nextPollAt),
    readReportedAt: number(json.readReportedAt),
    editSeenAt: number(json.editSeenAt),
    ...scopeOf(json),
  };
}

// ---- The request.

const MAX_MESSAGES_PER_SYNC = 20;
const MAX_BODY_CHARS = 4000;
/** In bytes, until the back-end refuses a request as too large. */
export const SYNC_BODY_BUDGET = 262_144;
/** What this version understands in answers. */
const ACCEPTS = ['image', 'account'] as const;

export type AppMailFacts = Readonly<Record<string, unknown>>;

export interface AppMailSyncRequest {
  readonly cursor: number;
  readonly messages: readonly WireMail[];
  /** What the user has read here since the last report. */
  readonly reads: readonly number[];
  readonly device: AppMailFacts;
  readonly editedSince: number;
  readonly accepts: typeof ACCEPTS;
  readonly unread: readonly number[];
}

interface WireMail {
  readonly clientId: string;
  readonly thread: AppMailThread;
  readonly body: string;
  readonly composedAt: number;
  readonly diagnostics: string | null;
  readonly attachment?: { readonly id: string; readonly name: string; readonly bytes: number; readonly kind: string };
}

type OutboxMail = Message & { readonly wireId: string };

interface SyncRequestParts {
  readonly state: AppMailState;
  /** The mail that waits to be sent, oldest first. */
  readonly outbox: readonly Message[];
  readonly readSince: readonly Message[];
  readonly unread: readonly number[];
  readonly device: AppMailFacts;
  /** Sent along with mail to the support. */
  readonly diagnostics: string;
  readonly budget: number;
}

/** Takes as much of the outbox as fits. Everything else always goes whole. */
export function buildSyncRequest(parts: SyncRequestParts): AppMailSyncRequest {
  const { state, outbox, readSince, unread, device, diagnostics, budget } = parts;
  const messages: WireMail[] = [];
  const request: AppMailSyncRequest = {
    cursor: state.cursor,
    messages,
    reads: readSince.map(({ id }) => appMailServerId(id)).filter((id) => id !== null),
    device,
    editedSince: state.editSeenAt,
    accepts: ACCEPTS,
    unread,
  };
  let bytes = jsonBytes(request);
  for (const mail of sendableOutbox(outbox).slice(0, MAX_MESSAGES_PER_SYNC)) {
    const wireMail = wireMailOf(mail, diagnostics);
    bytes += jsonBytes(wireMail) + (messages.length > 0 ? 1 : 0);
    if (bytes > budget) break;
    messages.push(wireMail);
  }
  return request;
}

/** Mail whose attachment has yet to be uploaded stays behind, and later mail may overtake it. */
export function sendableOutbox(pending: readonly Message[]): readonly OutboxMail[] {
  return pending.filter(
    (mail): mail is OutboxMail =>
      mail.wireId !== null && (!mail.attachment || mail.attachment.blob !== null) && clampBody(mail.text) !== '',
  );
}

export function clampBody(text: string): string {
  const trimmed = text.trim();
  if (trimmed.length <= MAX_BODY_CHARS) return trimmed;
  const lastUnit = trimmed.charCodeAt(MAX_BODY_CHARS - 1);
  const cutsCharacter = lastUnit >= 0xd800 && lastUnit <= 0xdbff;
  return trimmed.slice(0, cutsCharacter ? MAX_BODY_CHARS - 1 : MAX_BODY_CHARS);
}

/** A text as the mails that it takes, each of which ends with a line or at least with a word. */
export function mailParts(text: string): readonly string[] {
  const parts: string[] = [];
  let rest = text.trim();
  while (rest !== '') {
    const head = clampBody(rest);
    const ends = head === rest ? [] : [head.lastIndexOf('\n'), head.lastIndexOf(' ')];
    const end = ends.find((place) => place > MAX_BODY_CHARS / 2) ?? head.length;
    parts.push(rest.slice(0, end).trimEnd());
    rest = rest.slice(end).trim();
  }
  return parts;
}

export function jsonBytes(value: unknown): number {
  return utf8ByteLength(JSON.stringify(value));
}

function wireMailOf({ wireId, threadId, text, createdAt, attachment }: OutboxMail, diagnostics: string): WireMail {
  const thread = appMailThread(threadId) === 'news' ? 'news' : 'support';
  return {
    clientId: wireId,
    thread,
    body: clampBody(text),
    composedAt: createdAt,
    diagnostics: thread === 'support' ? diagnostics : null,
    ...(attachment?.blob && {
      attachment: { id: attachment.blob, name: attachment.name, bytes: attachment.bytes, kind: attachment.kind },
    }),
  };
}

// ---- The answer.

const DEFAULT_POLL_MS = 3_600_000;

export interface AppMailSyncResponse {
  readonly messages: readonly ReceivedMail[];
  readonly edits: readonly { readonly id: number; readonly body: string; readonly editedAt: number }[];
  readonly deletes: readonly number[];
  readonly editCursor: number;
  readonly cursor: number;
  readonly nextPollSeconds: number;
  /** The client ids of mail that has arrived there. */
  readonly stored: readonly string[];
  readonly experiments?: ExperimentStates;
  readonly autoRestartUpdates?: boolean;
  readonly scope?: string;
  /** Read on another of the user's devices. */
  readonly read?: readonly number[];
}

export interface ReceivedMail {
  readonly id: number;
  readonly thread: AppMailThread;
  readonly kind: string;
  readonly body: string;
  readonly sentAt: number;
  readonly editedAt: number | null;
  readonly attachment: PictureAttachment | null;
}

interface PictureAttachment {
  readonly id: string;
  readonly name: string;
  readonly bytes: number;
  readonly kind: string;
}

/** Leaves out what makes no sense; null when the whole answer is none. */
export function parseSyncResponse(json: unknown, now: number): AppMailSyncResponse | null {
  if (!isRecord(json)) return null;
  const { nextPollSeconds, autoRestartUpdates } = json;
  const experiments = parseExperimentStates(json.experiments);
  const read = numbersOf(json.read);
  return {
    messages: listOf(json.messages).flatMap((entry) => mailOf(entry, now) ?? []),
    edits: listOf(json.edits).flatMap((entry) => editOf(entry) ?? []),
    deletes: numbersOf(json.deletes),
    editCursor: isFiniteNumber(json.editCursor) ? json.editCursor : 0,
    cursor: isFiniteNumber(json.cursor) ? json.cursor : 0,
    nextPollSeconds: isFiniteNumber(nextPollSeconds) && nextPollSeconds > 0 ? nextPollSeconds : DEFAULT_POLL_MS / 1000,
    stored: textsOf(json.stored),
    ...(experiments && { experiments }),
    ...(typeof autoRestartUpdates === 'boolean' && { autoRestartUpdates }),
    ...scopeOf(json),
    ...(read.length > 0 && { read }),
  };
}

/** Only pictures come in; anything else is no attachment. */
function parseAttachment(value: unknown): PictureAttachment | null {
  if (!isRecord(value) || !isPictureBlob(value.id)) return null;
  const { id, name, bytes, kind } = value;
  return {
    id,
    name: (typeof name === 'string' && name.trim()) || 'picture',
    bytes: isFiniteNumber(bytes) && bytes >= 0 ? bytes : 0,
    kind: filledText(kind) ?? 'image',
  };
}

function mailOf(entry: unknown, now: number): ReceivedMail | null {
  if (!isRecord(entry) || !isFiniteNumber(entry.id) || typeof entry.body !== 'string') return null;
  const attachment = parseAttachment(entry.attachment);
  if (entry.body === '' && !attachment) return null;
  return {
    id: entry.id,
    thread: entry.thread === 'news' ? 'news' : 'support',
    kind: filledText(entry.kind) ?? 'manual',
    body: entry.body,
    sentAt: isFiniteNumber(entry.sentAt) ? entry.sentAt : now,
    editedAt: isFiniteNumber(entry.editedAt) ? entry.editedAt : null,
    attachment,
  };
}

function editOf(entry: unknown): AppMailSyncResponse['edits'][number] | null {
  if (!isRecord(entry) || !isFiniteNumber(entry.id) || !isFiniteNumber(entry.editedAt)) return null;
  const body = filledText(entry.body);
  return body === null ? null : { id: entry.id, body, editedAt: entry.editedAt };
}

// ---- What follows from an exchange.

/** After a failed one. */
const FAILURE_BACKOFF_MS = 300_000;
/** While more waits to be sent. */
const OUTBOX_DRAIN_MS = 5_000;

/**
 * What the answer's scope means for the mail that is here. "restart" fetches the mailbox from its start; "clear" first
 * drops what is here, because it belongs to an account that this install has left.
 */
export type ScopeChange = 'none' | 'restart' | 'clear';

export function scopeChange({ scope: before }: AppMailState, { scope }: AppMailSyncResponse): ScopeChange {
  if (scope === undefined || scope === before) return 'none';
  if (before === undefined) return scope === ALONE_SCOPE ? 'none' : 'restart';
  return before === ALONE_SCOPE ? 'restart' : 'clear';
}

export function stateForScope({ readReportedAt }: AppMailState, scope: string): AppMailState {
  return { cursor: 0, nextPollAt: 0, readReportedAt, editSeenAt: 0, scope };
}

export function stateAfterSync(
  state: AppMailState,
  answer: AppMailSyncResponse,
  now: number,
  { readThrough, moreWaiting }: { readonly readThrough: number; readonly moreWaiting: boolean },
): AppMailState {
  const pollMs = answer.nextPollSeconds * 1000;
  return {
    cursor: Math.max(state.cursor, answer.cursor),
    nextPollAt: now + (moreWaiting ? Math.min(pollMs, OUTBOX_DRAIN_MS) : pollMs),
    readReportedAt: Math.max(state.readReportedAt, readThrough),
    editSeenAt: Math.max(state.editSeenAt, answer.editCursor),
    ...scopeOf({ scope: answer.scope ?? state.scope }),
  };
}

export function stateAfterFailure(state: AppMailState, now: number): AppMailState {
  return { ...state, nextPollAt: now + FAILURE_BACKOFF_MS };
}

/** With less mail in it the request may pass at once; without any there is nothing to leave out. */
export function stateAfterTooLarge(state: AppMailState, now: number, carriedMail: boolean): AppMailState {
  return { ...state, nextPollAt: now + (carriedMail ? OUTBOX_DRAIN_MS : DEFAULT_POLL_MS) };
}

/** The limit that a refusal names, in bytes. */
export function parseTooLarge(json: unknown): number | null {
  const limit = isRecord(json) ? json.maxBytes : null;
  return isFiniteNumber(limit) && limit > 0 ? Math.trunc(limit) : null;
}

export function budgetAfterTooLarge(refusedBytes: number, limit: number | null): number {
  return limit !== null && limit < refusedBytes ? limit : Math.floor(refusedBytes / 2);
}

// ---- Attachments that the back-end doesn't take.

export const INLINE_BODY_LIMIT = 4000;
const MAX_HEAD_LINES = 16;

/** Writes a log into the mail itself: its head, up to the first blank line, and as many of its newest lines as fit. */
export function inlineAttachmentBody(text: string, attachment: string, limit: number): string {
  const lines = attachment.split('\n');
  const headEnd = Math.min(lines.findIndex((line) => line.trim() === '') + 1, MAX_HEAD_LINES);
  const start = [text.trim(), '', ...lines.slice(0, headEnd)];
  const tail = lines.slice(headEnd);
  const note = (cut: number) => (cut > 0 ? [`(${cut} earlier lines cut to fit a message)`] : []);

  let cut = 0;
  let tailLength = lengthOf(tail);
  while (cut < tail.length && lengthOf(start) + lengthOf(note(cut)) + tailLength - 1 > limit) {
    tailLength -= lengthOf([tail[cut] ?? '']);
    cut++;
  }
  return [...start, ...note(cut), ...tail.slice(cut)].join('\n').slice(0, limit);
}

/** With a line end after each. */
function lengthOf(lines: readonly string[]): number {
  return lines.reduce((sum, line) => sum + line.length + 1, 0);
}

function scopeOf({ scope }: { readonly scope?: unknown }): { readonly scope?: string } {
  const name = filledText(scope);
  return name === null ? {} : { scope: name };
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

function numbersOf(value: unknown): readonly number[] {
  return listOf(value).filter(isFiniteNumber);
}
