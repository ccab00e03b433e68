/*
 * Turns what the user has on a device into one plain object and brings such an object back in. The
 * export reads settings, conversations, blocked stations and coverage, and leaves out caches and
 * secrets. The import runs the same four sections in one transaction, and they share one set of
 * counts and issues that becomes its result. "merge" compares by change time or content and adds
 * what is lacking, whereas "restore" clears a section's records first or overwrites its settings.
 * Within the conversations, threads must come before messages, and the recount of the threads
 * comes last.
 */
import { fnv1a32 } from '../foundation/fnv-hash';
import { isRecord } from '../foundation/json';
import { nextTurn } from '../foundation/next-turn';
import {
  BACKUP_APP_ID,
  BACKUP_FORMAT_VERSION,
  type BackupAttachment,
  type BackupBlocked,
  type BackupCoverage,
  type BackupDeviceData,
  type BackupFile,
  type BackupIssue,
  type BackupMessage,
  type BackupThread,
  type JsonObject,
} from './backup-file';
import { deleteInBatches } from './batched-deletes';
import type { BlockStore } from './block-store';
import type { CoverageStore } from './coverage-store';
import { deviceLabelOf, failureReasonOf, insertMessage, type MessageColumns, messageViaOf } from './message-rows';
import { SCHEMA_VERSION } from './schema';
import type { SettingsStore } from './settings-store';
import { slices } from './slices';
import type { SqlDatabase, SqlRow, SqlValue } from './sql';
import { fromSqlBool, numberOf, numberOrNull, placeholders, queryOne, textOf, textOrNull } from './sql-values';
import { tablePages } from './table-pages';
import { insertThread } from './thread-rows';

/** Caches and the bookkeeping of this one device; they never leave it. */
export const CACHE_SETTING_KEYS: readonly string[] = [
  'deviceIds.raw',
  'deviceIds.fetchedAt',
  'reception.lastAliveAt',
  'install.referrerReported',
  'sync.records.v1',
  'messaging.wireIdSlot',
  'aprsIs.loginSuffix',
  'account.state',
  'sync.settings.v1',
  'watch.missedUntil',
  'watch.history',
];

/** Secrets. Older versions kept them among the settings; no backup may hold them, and none is taken from one. */
export const CREDENTIAL_SETTING_KEYS: readonly string[] = ['api.install', 'winlink.password'];

/** Settings that mean something on one device only; they are taken from a file when the user asks for it. */
export const DEVICE_SETTING_KEYS: readonly string[] = ['messaging.wireIdCounter', 'account.deviceName'];

/** The parts of a backup that are wanted; each is unless it is false. */
export interface BackupSections {
  readonly settings?: boolean;
  /**
   * Covers threads and messages together, as neither is of use without the other.
   */
  readonly messages?: boolean;
  readonly blocked?: boolean;
  readonly coverage?: boolean;
}

/** Which fields of a setting's object belong to one device, by the setting's key. */
type DeviceConfigFields = { readonly [key: string]: readonly string[] };

export interface BackupExportOptions {
  readonly now: number;
  readonly appVersion?: string | null;
  readonly sections?: BackupSections;
  readonly deviceConfigFields?: DeviceConfigFields;
}

export interface BackupImportOptions {
  /** "merge" adds to what the device has, "restore" puts the file in its place. */
  readonly mode: 'merge' | 'restore';
  /**
   * Stands in for missing times, caps the change times of merged settings and becomes the change
   * time of restored ones.
   */
  readonly now: number;
  /** Take what belongs to the device that wrote the file as well. */
  readonly includeDevice?: boolean;
  readonly sections?: BackupSections;
  readonly deviceConfigFields?: DeviceConfigFields;
}

export interface BackupImportResult {
  readonly settingsApplied: number;
  /**
   * Counts what the settings store did not take, such as a merged value that is older than the one
   * here. Refused values are listed in the issues instead, and secrets are passed over without a
   * trace.
   */
  readonly settingsSkipped: number;
  readonly threadsInserted: number;
  readonly threadsUpdated: number;
  readonly messagesInserted: number;
  readonly messagesSkipped: number;
  readonly blockedInserted: number;
  readonly coverageApplied: number;
  readonly issues: readonly BackupIssue[];
}

export interface BackupContext {
  readonly db: SqlDatabase;
  readonly settings: SettingsStore;
  readonly blocks: BlockStore;
  readonly coverage: CoverageStore;
  /** The last step of an import, inside its transaction. */
  readonly onImported?: (transaction: SqlDatabase) => Promise<void>;
}

/** The cells with the most hits; nobody's coverage needs more to be drawn. */
const MAX_COVERAGE_CELLS = 50_000;
/**
 * Each thread takes one bound parameter in the recount, so this keeps the statement's parameter
 * list short however many threads there are.
 */
const THREADS_PER_STATEMENT = 100;
const MESSAGES_PER_TURN = 1000;

/**
 * A section that is switched off is missing from the file rather than empty. The import depends on
 * the difference: it leaves a missing section alone, but on a restore an empty list of blocked
 * stations or messages clears what is there.
 */
export async function exportBackup(context: BackupContext, options: BackupExportOptions): Promise<BackupFile> {
  const { now, appVersion = null, sections = {}, deviceConfigFields = {} } = options;
  // Read ahead of the object below because its length decides whether the file gets a coverage
  // entry at all.
  const coverage = sections.coverage === false ? [] : await exportCoverage(context.coverage);
  return {
    app: BACKUP_APP_ID,
    formatVersion: BACKUP_FORMAT_VERSION,
    appVersion,
    schemaVersion: SCHEMA_VERSION,
    exportedAt: now,
    ...(sections.settings !== false && (await exportSettings(context.settings, deviceConfigFields))),
    ...(sections.messages !== false && (await exportConversations(context.db))),
    ...(sections.blocked !== false && { blocked: await exportBlocked(context.blocks) }),
    ...(coverage.length > 0 && { coverage }),
  };
}

/**
 * Pairs are collected first and made into objects by Object.fromEntries, which gives even a key
 * such as "__proto__" a property of its own. A plain assignment would not.
 */
type Entries<Value> = [key: string, value: Value][];

/**
 * Sorts every stored setting into one of three places: left out, kept under device as a whole, or
 * shared, with single fields moved to the device's configFields. Change times travel beside the
 * values, as a merge needs them to decide which side is newer.
 */
async function exportSettings(
  store: SettingsStore,
  deviceConfigFields: DeviceConfigFields,
): Promise<Pick<BackupFile, 'settings' | 'settingsUpdatedAt' | 'device'>> {
  const settings: Entries<unknown> = [];
  const updatedAt: Entries<number> = [];
  const deviceSettings: Entries<unknown> = [];
  const deviceUpdatedAt: Entries<number> = [];
  const configFields: Entries<JsonObject> = [];
  for (const record of await store.all()) {
    const { key } = record;
    // Comes before anything else is done with the value, so a cache or a secret can't reach either
    // half of the file.
    if (CACHE_SETTING_KEYS.includes(key) || CREDENTIAL_SETTING_KEYS.includes(key)) continue;
    const value = expandValue(record.value);
    if (DEVICE_SETTING_KEYS.includes(key)) {
      deviceSettings.push([key, value]);
      deviceUpdatedAt.push([key, record.updatedAt]);
      continue;
    }
    // With "b" as a device field, {a: 1, b: 2} becomes shared {a: 1} and own {b: 2}. The shared
    // part is written even when nothing is left in it.
    const { shared, own } = splitFields(value, fieldsOf(deviceConfigFields, key));
    settings.push([key, shared]);
    updatedAt.push([key, record.updatedAt]);
    if (own) configFields.push([key, own]);
  }
  const device: BackupDeviceData = {
    ...(deviceSettings.length > 0 && {
      settings: Object.fromEntries(deviceSettings),
      settingsUpdatedAt: Object.fromEntries(deviceUpdatedAt),
    }),
    ...(configFields.length > 0 && { configFields: Object.fromEntries(configFields) }),
  };
  return {
    settings: Object.fromEntries(settings),
    settingsUpdatedAt: Object.fromEntries(updatedAt),
    ...(Object.keys(device).length > 0 && { device }),
  };
}

/** A setting's key may be any text, also one that every object answers to. */
function fieldsOf(deviceConfigFields: DeviceConfigFields, key: string): readonly string[] | undefined {
  // A plain lookup of "constructor" would find the function that objects inherit and take it for a
  // list of fields.
  return Object.hasOwn(deviceConfigFields, key) ? deviceConfigFields[key] : undefined;
}

/** Takes the fields that belong to one device out of a setting's object. */
function splitFields(value: unknown, fields: readonly string[] = []): { shared: unknown; own: JsonObject | null } {
  // Text and other values that are no record have no fields to divide, so they are shared whole.
  if (!isRecord(value)) return { shared: value, own: null };
  const own = Object.entries(value).filter(([name]) => fields.includes(name));
  const shared = Object.entries(value).filter(([name]) => !fields.includes(name));
  // Null rather than an empty object, so that a setting without any such field makes no entry in
  // configFields.
  return { shared: Object.fromEntries(shared), own: own.length > 0 ? Object.fromEntries(own) : null };
}

async function exportConversations(database: SqlDatabase): Promise<Pick<BackupFile, 'threads' | 'messages'>> {
  const threads = await database.query('SELECT * FROM threads ORDER BY last_activity_at, id');
  const messages: BackupMessage[] = [];
  for await (const rows of tablePages(database, 'messages')) messages.push(...rows.map(messageEntry));
  // Pages come in the table's own order, so the messages are put in order of time here. The id
  // settles equal times, which gives the same content the same order in each export.
  messages.sort((a, b) => a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1));
  return { threads: threads.map(threadEntry), messages };
}

/**
 * The unread count and the last message's text are left out on purpose: recountThreads works them
 * out from the messages after an import.
 */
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

/**
 * The link to the logged packet is not exported, because the file holds no packet log that its id
 * could refer to. Values outside the known set are narrowed: any direction but "out" is read as
 * "in", and an unknown origin becomes null.
 */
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
  // An attachment needs a name and at least one form of content. With only the name left, the
  // message is exported as one without an attachment.
  if (name === null || (text === null && blob === null)) return null;
  const kind = textOrNull(row.attachment_kind) ?? 'file';
  return { name, kind, bytes: numberOf(row.attachment_bytes), text, blob };
}

async function exportBlocked(blocks: BlockStore): Promise<readonly BackupBlocked[]> {
  return (await blocks.list()).map(({ callsign, note, createdAt }) => ({ callsign, note, createdAt }));
}

/**
 * Leaves out digi and extra where they hold nothing, to keep up to 50,000 cells small.
 * importCoverage fills in the same defaults, so the two must change together.
 */
async function exportCoverage(store: CoverageStore): Promise<readonly BackupCoverage[]> {
  const cells = await store.exportOwn(MAX_COVERAGE_CELLS);
  return cells.map(({ digi, extra, ...cell }) => ({
    ...cell,
    ...(digi !== '' && { digi }),
    ...(extra > 0 && { extra }),
  }));
}

/** Brings a file's content in, in one transaction: all of it or nothing. */
export async function importBackup(
  context: BackupContext,
  file: BackupFile,
  options: BackupImportOptions,
): Promise<BackupImportResult> {
  // Each store is bound to this transaction before use. A write through an unbound store would
  // stay behind when a later section fails and the rest is rolled back.
  const result = await context.db.transaction(async (transaction) => {
    const counts = nothingImported();
    const { sections = {} } = options;
    if (sections.settings !== false) await importSettings(context.settings.bound(transaction), file, options, counts);
    if (sections.messages !== false) await importConversations(transaction, file, options, counts);
    if (sections.blocked !== false) await importBlocked(context.blocks.bound(transaction), file, options, counts);
    if (sections.coverage !== false) await importCoverage(context.coverage.bound(transaction), file, options, counts);
    await context.onImported?.(transaction);
    return counts;
  });
  // The blocked stations are checked without a query, from what load has read. Loading after the
  // commit brings that in line with the table, and a failed import never gets here.
  await context.blocks.load();
  return result;
}

/**
 * The result type without its readonly, so that the steps can count in place. A new count added to
 * BackupImportResult won't compile until nothingImported sets it to zero.
 */
type ImportCounts = { -readonly [Count in Exclude<keyof BackupImportResult, 'issues'>]: number } & {
  readonly issues: BackupIssue[];
};

function nothingImported(): ImportCounts {
  return {
    settingsApplied: 0,
    settingsSkipped: 0,
    threadsInserted: 0,
    threadsUpdated: 0,
    messagesInserted: 0,
    messagesSkipped: 0,
    blockedInserted: 0,
    coverageApplied: 0,
    issues: [],
  };
}

async function importSettings(
  store: SettingsStore,
  file: BackupFile,
  options: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  if (!file.settings) return;
  const { mode, now, includeDevice, deviceConfigFields = {} } = options;
  // Serves both the shared and the device settings; path only tells in an issue which of the two a
  // key came from.
  const applyAll = async (settings: JsonObject, updatedAt: { readonly [key: string]: number } = {}, path: string) => {
    // A map finds nothing but the file's own keys, whereas a lookup on the object could answer an
    // odd key with something inherited.
    const changedAt = new Map(Object.entries(updatedAt));
    for (const [key, value] of Object.entries(settings)) {
      // The export never writes these, but a file may hold them all the same, and they must not
      // get into the settings.
      if (CREDENTIAL_SETTING_KEYS.includes(key)) continue;
      const refusal = refusalOf(key, value, deviceConfigFields);
      if (refusal) {
        counts.issues.push({ path: `${path}.${key}`, message: refusal });
        continue;
      }
      // The reverse of expandValue: the object {a: 1} goes back to the text {"a":1}, while text is
      // stored unchanged and not put in quotes a second time.
      const text = typeof value === 'string' ? value : JSON.stringify(value);
      // A file from a device whose clock runs ahead must not win over every later change.
      const stamp = Math.min(changedAt.get(key) ?? now, now);
      // A restore writes regardless of age and dates the change now. A merge with now at 400 dates
      // a file's 300 as 300 and its 500 as 400; a setting without a time counts as changed now.
      const applied = mode === 'restore' ? await store.set(key, text, now) : await store.setIfNewer(key, text, stamp);
      if (applied) counts.settingsApplied++;
      else counts.settingsSkipped++;
    }
  };
  // Either way a setting's object is whole again before it is stored, because storing replaces the
  // entire value. Writing the shared part alone would wipe the device's fields.
  const settings = includeDevice
    ? withDeviceFields(file.settings, file.device)
    : await withOwnFields(file.settings, store, deviceConfigFields);
  await applyAll(settings, file.settingsUpdatedAt, 'settings');
  if (includeDevice && file.device?.settings) {
    await applyAll(file.device.settings, file.device.settingsUpdatedAt, 'device.settings');
  }
}

/**
 * Answers why a value can't be used, or null when it can. A refusal concerns one key only, and the
 * import goes on with the next.
 */
function refusalOf(key: string, value: unknown, deviceConfigFields: DeviceConfigFields): string | null {
  if (value === null) return 'Empty (null). Ignored; the value on this device is kept.';
  if (fieldsOf(deviceConfigFields, key) && !isRecord(value)) {
    return 'Expected an object. Ignored; the value on this device is kept.';
  }
  return null;
}

/** The file's settings with the fields of the device that wrote it. */
function withDeviceFields(settings: JsonObject, device: BackupDeviceData = {}): JsonObject {
  // A copy, so that the caller's file stays as it was read.
  const merged = { ...settings };
  for (const [key, fields] of Object.entries(device.configFields ?? {})) {
    const value = merged[key];
    // Fields are added only to a setting that the file also has as an object; on their own they
    // would make an incomplete one.
    if (isRecord(value)) merged[key] = { ...value, ...fields };
  }
  return merged;
}

/** The file's settings with the fields that belong to this device as they are here. */
async function withOwnFields(
  settings: JsonObject,
  store: SettingsStore,
  deviceConfigFields: DeviceConfigFields,
): Promise<JsonObject> {
  const merged = { ...settings };
  for (const [key, fields] of Object.entries(deviceConfigFields)) {
    const value = merged[key];
    // Settings that the file lacks are not added, so they are neither written nor counted. A value
    // of the wrong shape passes through for refusalOf to report.
    if (!isRecord(value)) continue;
    const { own } = splitFields(expandValue((await store.get(key)) ?? ''), fields);
    // With "b" as the device's field, {a: 1, b: 2} in the file and {a: 5, b: 9} here give {a: 1,
    // b: 9}. Own may be null, in which case the spread adds nothing and the file's b is still
    // dropped.
    merged[key] = { ...(splitFields(value, fields).shared as JsonObject), ...own };
  }
  return merged;
}

async function importConversations(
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
  // Threads go in first, since importMessages skips any message whose thread is not in the table
  // by then.
  for (const thread of threads ?? []) await importThread(transaction, thread, counts);
  await importMessages(transaction, messages ?? [], options, counts);
  await recountThreads(transaction);
}

/**
 * A thread that is already here keeps its muted and archived state. All it may take from the file
 * is a display name, and only when it has none of its own.
 */
async function importThread(transaction: SqlDatabase, thread: BackupThread, counts: ImportCounts): Promise<void> {
  const { id, displayName } = thread;
  const known = await queryOne(transaction, 'SELECT peer, display_name FROM threads WHERE id = ?', [id]);
  if (!known) {
    await insertThread(transaction, { ...thread, at: thread.lastActivityAt });
    counts.threadsInserted++;
    return;
  }
  // A name equal to the peer is just the default. A thread shown as Q0ABC for the peer Q0ABC can
  // take "Club" from the file, but one that has been renamed here keeps its name.
  const hasOwnName = known.display_name !== null && known.display_name !== known.peer;
  if (displayName === null || hasOwnName || displayName === known.peer) return;
  await transaction.execute('UPDATE threads SET display_name = ? WHERE id = ?', [displayName, id]);
  counts.threadsUpdated++;
}

/** Unlike the message store's recount, this one shows a picture without a text as what it is: an empty text. */
async function recountThreads(transaction: SqlDatabase): Promise<void> {
  const threads = await transaction.query('SELECT id FROM threads');
  for (const rows of slices(threads, THREADS_PER_STATEMENT)) {
    // Runs over all threads, as a merge can add messages to those that were here before. A thread
    // without messages keeps its last activity through coalesce, and of two messages with the same
    // time the higher rowid gives the text.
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
  // On a restore the table has just been emptied and ids tell messages apart, so reading the keys
  // would be of no use.
  const known = isRestore ? new Set<string>() : await contentKeysOf(transaction);
  // Read after the threads were imported, so it holds those of the file as well as those of the
  // device.
  const threadIds = new Set((await transaction.query('SELECT id FROM threads')).map((row) => textOf(row.id)));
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
    if (!isRestore && known.has(key)) {
      counts.messagesSkipped++;
      continue;
    }
    // Added at once, so that a merge also skips a message that the file itself holds twice.
    known.add(key);
    // A merge makes the id from the content, so the same message gets the same id from whichever
    // file it comes. A restore keeps the file's id and falls back on this one when it is empty.
    const id = isRestore && message.id !== '' ? message.id : importedMessageId(key);
    // An id that is already taken leaves the stored message as it is, and the file's one counts as
    // skipped.
    const isNew = await insertMessage(transaction, columnsOf(message, id, options), { ifNew: true });
    if (isNew) counts.messagesInserted++;
    else counts.messagesSkipped++;
  }
}

function columnsOf(message: BackupMessage, id: string, options: BackupImportOptions): MessageColumns {
  const isRestore = options.mode === 'restore';
  // Matters for a restore only. Merged outgoing messages are marked "sync" below instead, and
  // isUnsent does not count such messages as this device's to send.
  const wasLeftUnsent = isRestore && isUnsent(message);
  const { state, attachment } = message;
  const origin = !isRestore && message.direction === 'out' ? 'sync' : message.origin;
  // An e-mail's peer is an address, which may well end in a dash and a number.
  const peer = message.threadId.startsWith('email:') ? { call: message.peer, ssid: 0 } : callsignParts(message.peer);
  const own = callsignParts(message.own);
  // An unsent message of a restore changes in four columns at once: state "failed", a resolved
  // time, no origin and the reason "restored". Other messages keep a failure reason only if their
  // state is "failed". The packet link is null because the file brings no log with it.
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

/** A message that was still on its way when the file was written. Sending it now would surprise everybody. */
function isUnsent({ direction, threadId, origin, cancelledAt, state }: BackupMessage): boolean {
  // Threads with these prefixes do not go out as APRS messages, so their state is restored as it
  // stands.
  const goesOnAir = !['app:', 'email:', 'packet:'].some((prefix) => threadId.startsWith(prefix));
  const isUnderWay = state === 'queued' || state === 'transmitted' || state === 'digipeated';
  // A "transmitted" message in direct:Q0ABC with no cancellation qualifies; the same one with the
  // state "acked" or with a cancelledAt does not.
  return direction === 'out' && goesOnAir && origin !== 'sync' && cancelledAt === null && isUnderWay;
}

/**
 * Reads only the columns that the key is made of, page by page. They must be converted just as
 * messageEntry does it, or a message that is here would not match its own copy in a file.
 */
async function contentKeysOf(transaction: SqlDatabase): Promise<Set<string>> {
  const keys = new Set<string>();
  const columns = 'direction, thread_id, own_call, own_ssid, peer_call, peer_ssid, created_at, text';
  for await (const rows of tablePages(transaction, 'messages', columns)) {
    for (const row of rows) {
      keys.add(
        contentKey({
          direction: row.direction === 'out' ? 'out' : 'in',
          threadId: textOf(row.thread_id),
          own: callsignText(row.own_call, row.own_ssid),
          peer: callsignText(row.peer_call, row.peer_ssid),
          createdAt: numberOf(row.created_at),
          text: textOf(row.text),
        }),
      );
    }
  }
  return keys;
}

/** The same for the same message, whatever id each device gave it. */
function contentKey(
  message: Pick<BackupMessage, 'direction' | 'threadId' | 'own' | 'peer' | 'createdAt' | 'text'>,
): string {
  const { direction, threadId, own, peer, createdAt, text } = message;
  // The separator keeps neighbouring fields apart: without it "ab" and "c" would give the same key
  // as "a" and "bc". Imported ids are hashed from this text, so another order or separator would
  // give the same messages new ids.
  return [direction, threadId, own, peer, createdAt, text].join('\u0000');
}

function importedMessageId(key: string): string {
  // Two hashes of one key make a chance match far less likely than one would. It matters because a
  // message whose id is taken is not inserted.
  return `imp:${fnv1a32(key).toString(16)}${fnv1a32(key, 0x1000193).toString(16)}`;
}

async function importBlocked(
  blocks: BlockStore,
  file: BackupFile,
  { mode, now }: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  if (!file.blocked) return;
  // The list is emptied only once the file is known to have one, so a file without this section
  // leaves the blocks alone.
  if (mode === 'restore') for (const { callsign } of await blocks.list()) await blocks.unblock(callsign);
  for (const { callsign, note, createdAt } of file.blocked) {
    // A time of 0 stands for an unknown one and is replaced by now. A callsign that the store
    // refuses becomes an issue and doesn't stop the others.
    if (await blocks.block(callsign, createdAt === 0 ? now : createdAt, note)) counts.blockedInserted++;
    else counts.issues.push({ path: 'blocked', message: `"${callsign}" is not a valid callsign. Skipped.` });
  }
}

async function importCoverage(
  coverage: CoverageStore,
  file: BackupFile,
  { mode, now }: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  if (!file.coverage) return;
  // Clears just the station's own coverage, the same part that the export writes.
  if (mode === 'restore') await coverage.clearMine();
  for (const cell of file.coverage) {
    const { digi = '', extra = 0, firstAt, lastAt } = cell;
    // Marked as mine whatever the cell says, since a backup carries no other coverage. Times that
    // are 0 or missing become now.
    await coverage.merge({ ...cell, mine: true, digi, extra, firstAt: firstAt || now, lastAt: lastAt || now });
    counts.coverageApplied++;
  }
}

/** Settings are stored as text; those that hold JSON stand in the file as what they are. */
function expandValue(text: string): unknown {
  // Only text that starts like an object or a list is parsed. A setting such as "007" or "true"
  // stays text; parsing it could change how it is written back.
  if (!/^\s*[{[]/.test(text)) return text;
  try {
    return JSON.parse(text);
  } catch {
    // Text that merely looks like JSON is kept as it is, so one such setting can't make the whole
    // export fail.
    return text;
  }
}

function callsignText(call: SqlValue | undefined, ssid: SqlValue | undefined): string {
  const number = numberOf(ssid);
  // An SSID of 0 is not written, as is usual in APRS: Q0ABC with 0 gives "Q0ABC", and with 7
  // "Q0ABC-7".
  return number === 0 ? textOf(call) : `${textOf(call)}-${number}`;
}

function callsignParts(text: string): { readonly call: string; readonly ssid: number } {
  // Splits at the last dash if only digits follow: "Q0ABC-7" gives Q0ABC and 7. Without such an
  // ending nothing matches, and the defaults take the whole text as the call with SSID 0.
  const [, call = text, ssid = '0'] = /^(.*)-(\d+)$/s.exec(text) ?? [];
  return { call: call.toUpperCase(), ssid: Number(ssid) };
}
