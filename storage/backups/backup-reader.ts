/*
 * Turns the text of a backup into a typed file, a summary and a list of issues, without writing to
 * any store. Text that is refused as a whole ends early with one issue; otherwise the sections are
 * read in a fixed order through a reader of the top-level object. Lists give every object in them
 * a reader of its own, which knows its place in the file and adds to the same issues array. A
 * field that can be replaced gets a default, while an entry that can't be used becomes null and is
 * left out. The issues are therefore complete only once the whole document has been read.
 */
import { asError } from '../../foundation/as-error';
import { isRecord } from '../../foundation/json';
import { deviceLabelOf, failureReasonOf, messageViaOf } from '../messages/message-rows';
import { SCHEMA_VERSION } from '../schema';
import { THREAD_KINDS } from '../threads/thread-ids';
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
  LEGACY_BACKUP_APP_ID,
} from './backup-file';

/**
 * The counts are of what was kept, not of what the text held: a file with five messages of which
 * three were skipped shows 2.
 */
export interface BackupSummary {
  readonly appVersion: string | null;
  readonly exportedAt: number | null;
  readonly schemaVersion: number;
  readonly settingKeys: number;
  readonly threads: number;
  readonly messages: number;
  readonly blocked: number;
  readonly coverage: number;
  readonly hasDeviceData: boolean;
}

/**
 * Checking file for null settles summary as well, so a caller needs one test. A refusal still
 * carries its reason in issues.
 */
export type BackupReadResult =
  | { readonly file: BackupFile; readonly summary: BackupSummary; readonly issues: readonly BackupIssue[] }
  | { readonly file: null; readonly summary: null; readonly issues: readonly BackupIssue[] };

/** The furthest time from 1970 that a date can hold. */
const MAX_TIME_MS = 8_640_000_000_000_000;

const NO_TIME = 'Not a time a date can hold. Treated as missing.';
const NO_TEXT = 'Missing or not a string. Entry skipped.';

type Members = Readonly<Record<string, unknown>>;

/**
 * Reads whatever can be read and tells what was wrong. Only a file that is none of this app's, or of a newer format,
 * is refused as a whole.
 */
export function readBackup(text: string): BackupReadResult {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch (error) {
    return refuse('', `Not valid JSON: ${asError(error).message}`);
  }
  if (!isRecord(value)) return refuse('', 'Expected a JSON object at the top level.');
  const { app } = value;
  // A file without an app member is let through; only a differing value is refused.
  if (app !== undefined && app !== BACKUP_APP_ID && app !== LEGACY_BACKUP_APP_ID) {
    return refuse('app', `This is not a Quilvane backup (app is ${JSON.stringify(app)}).`);
  }
  // A version that is missing or no number counts as format 1, so it passes the check below.
  const formatVersion = typeof value.formatVersion === 'number' ? value.formatVersion : 1;
  if (formatVersion > BACKUP_FORMAT_VERSION) {
    return refuse(
      'formatVersion',
      `Written by a newer version of the app (format ${formatVersion}, this build reads ${BACKUP_FORMAT_VERSION}). Update, then import.`,
    );
  }

  // The path is empty here, so a note on a top-level member carries just that member's name.
  const reader = new MemberReader(value, '', []);
  const file = readDocument(reader, formatVersion);
  return { file, summary: summaryOf(file), issues: reader.issues };
}

function refuse(path: string, message: string): BackupReadResult {
  return { file: null, summary: null, issues: [{ path, message }] };
}

/**
 * The order of the sections is also the order of the issues. A missing time of export becomes 0,
 * which summaryOf turns back into null, and app is set to the current id even where the file has
 * the legacy one.
 */
function readDocument(reader: MemberReader, formatVersion: number): BackupFile {
  const { members } = reader;
  return {
    app: BACKUP_APP_ID,
    formatVersion,
    appVersion: typeof members.appVersion === 'string' ? members.appVersion : null,
    schemaVersion: typeof members.schemaVersion === 'number' ? members.schemaVersion : SCHEMA_VERSION,
    exportedAt: reader.time('exportedAt') ?? 0,
    ...section('settings', reader.object('settings')),
    ...section('settingsUpdatedAt', readSettingTimes(reader)),
    ...section('device', readDevice(reader)),
    // A section that is no list counts as absent: restoring an empty one would delete what the device has.
    ...section('threads', reader.list('threads', readThread)),
    ...section('messages', reader.list('messages', readMessage)),
    ...section('blocked', reader.list('blocked', readBlocked)),
    ...section('coverage', reader.list('coverage', readCoverage)),
  };
}

/**
 * Leaves the key out instead of setting it to undefined, so that an absent section can be told
 * from an empty one. An empty list or object is a value and stays.
 */
function section<Name extends string, Value>(name: Name, value: Value | undefined): { readonly [Key in Name]?: Value } {
  return value === undefined ? {} : ({ [name]: value } as { [Key in Name]: Value });
}

/**
 * Device data counts only if its settings or configFields have at least one member; times alone do
 * not make it true.
 */
function summaryOf(file: BackupFile): BackupSummary {
  const { device } = file;
  return {
    appVersion: file.appVersion,
    exportedAt: file.exportedAt === 0 ? null : file.exportedAt,
    schemaVersion: file.schemaVersion,
    settingKeys: Object.keys(file.settings ?? {}).length,
    threads: file.threads?.length ?? 0,
    messages: file.messages?.length ?? 0,
    blocked: file.blocked?.length ?? 0,
    coverage: file.coverage?.length ?? 0,
    hasDeviceData: [device?.settings, device?.configFields].some((part) => Object.keys(part ?? {}).length > 0),
  };
}

function readSettingTimes(reader: MemberReader): { readonly [key: string]: number } | undefined {
  const times = reader.object('settingsUpdatedAt');
  if (!times) return undefined;
  for (const [key, time] of Object.entries(times)) {
    // The entry is dropped below, and importSettings takes its own now for a key without a time.
    // That is what the message promises.
    if (!isTime(time)) reader.note(`settingsUpdatedAt.${key}`, 'Not a usable time. Treated as changed now.');
  }
  return membersThat(isTime, times);
}

/**
 * Parts of the wrong type are left out without a note. Each value of configFields must be an
 * object, because withDeviceFields spreads it over the setting's value.
 */
function readDevice(reader: MemberReader): BackupDeviceData | undefined {
  const device = reader.object('device');
  if (!device) return undefined;
  const { settings, settingsUpdatedAt, configFields } = device;
  return {
    ...(isRecord(settings) && { settings }),
    ...(isRecord(settingsUpdatedAt) && { settingsUpdatedAt: membersThat(isTime, settingsUpdatedAt) }),
    ...(isRecord(configFields) && { configFields: membersThat(isRecord, configFields) }),
  };
}

function membersThat<Value>(
  isValid: (value: unknown) => value is Value,
  members: Members,
): { readonly [key: string]: Value } {
  return Object.fromEntries(Object.entries(members).filter((entry): entry is [string, Value] => isValid(entry[1])));
}

function readThread(entry: MemberReader): BackupThread | null {
  // Both are read before either is checked, so an entry that lacks both gets two issues.
  const id = entry.requiredText('id');
  const peer = entry.requiredText('peer');
  if (id === null || peer === null) return null;
  const { members } = entry;
  let kind = typeof members.kind === 'string' ? members.kind : 'direct';
  // Only a kind that is a string but not in the list is noted; a missing one has become "direct"
  // silently above. The cast lets includes take any string.
  if (!(THREAD_KINDS as readonly string[]).includes(kind)) {
    entry.note('kind', `Unknown thread kind ${JSON.stringify(kind)}. Treated as "direct".`);
    kind = 'direct';
  }
  return {
    id,
    kind,
    peer,
    displayName: entry.text('displayName'),
    lastActivityAt: entry.time('lastActivityAt') ?? 0,
    muted: members.muted === true,
    archivedAt: entry.time('archivedAt'),
  };
}

/**
 * The checks stop at the first reason to drop the entry. A bad direction is no such reason, so a
 * message with direction "up" and no time gets two issues.
 */
function readMessage(entry: MemberReader): BackupMessage | null {
  const { members } = entry;
  const threadId = entry.requiredText('threadId');
  if (threadId === null) return null;
  const { text, direction, createdAt, origin } = members;
  // Tested by type and not with entry.text, since that would turn an empty text into null and lose
  // a message that is merely empty.
  if (typeof text !== 'string') return entry.skip('text', 'Missing message text. Skipped.');
  if (direction !== 'in' && direction !== 'out') {
    const found = direction === undefined ? 'nothing' : JSON.stringify(direction);
    entry.note('direction', `Expected "in" or "out", got ${found}. Treated as inbound.`);
  }
  // isTime is called directly because entry.time would add a note of its own, giving two issues
  // for one fault.
  if (!isTime(createdAt)) {
    return entry.skip(
      'createdAt',
      'Missing or invalid timestamp. Skipped — a message with no time cannot be placed in the conversation.',
    );
  }
  const peer = entry.text('peer');
  const own = entry.text('own');
  if (peer === null || own === null) return entry.skip('', 'Missing peer or own callsign. Skipped.');
  // Read as a number, not as a time: time would answer null for a value out of range, and a
  // message that was stopped would look as if it never had been. With createdAt 5 and cancelledAt
  // 9e15, which is above the limit of 8.64e15, the result is 5.
  let cancelledAt = entry.number('cancelledAt');
  if (cancelledAt !== null && !isTime(cancelledAt)) {
    entry.note('cancelledAt', 'Not a time a date can hold. Kept as stopped, at the time of the message.');
    cancelledAt = createdAt;
  }
  // Fields that are missing fall back quietly from here on; a missing id becomes an empty string
  // and does not cost the message its place.
  return {
    id: entry.text('id') ?? '',
    threadId,
    direction: direction === 'out' ? 'out' : 'in',
    kind: entry.text('kind') ?? 'message',
    peer,
    own,
    text,
    wireId: entry.text('wireId'),
    state: entry.text('state'),
    attempts: entry.number('attempts') ?? 0,
    createdAt,
    transmittedAt: entry.time('transmittedAt'),
    digipeatedAt: entry.time('digipeatedAt'),
    resolvedAt: entry.time('resolvedAt'),
    groupId: entry.text('groupId'),
    partIndex: entry.number('partIndex'),
    partTotal: entry.number('partTotal'),
    readAt: entry.time('readAt'),
    editedAt: entry.time('editedAt'),
    transmittedVia: entry.text('transmittedVia'),
    digipeatedVia: entry.text('digipeatedVia'),
    resolvedVia: entry.text('resolvedVia'),
    cancelledAt,
    origin: origin === 'sync' || origin === 'relay' ? origin : null,
    sentBy: deviceLabelOf(members.sentBy),
    attachment: readAttachment(members.attachment),
    failureReason: failureReasonOf(members.failureReason),
    tocall: entry.text('tocall'),
    via: messageViaOf(members.via),
  };
}

function readAttachment(value: unknown): BackupAttachment | null {
  if (!isRecord(value)) return null;
  // This reader has an issues array that nobody looks at. That loses nothing as long as only text
  // and number are called on it, for neither of them adds notes.
  const attachment = new MemberReader(value, '', []);
  const name = attachment.text('name');
  const blob = attachment.text('blob');
  // An attachment whose text is empty is kept, which attachment.text would not allow.
  const text = typeof value.text === 'string' ? value.text : null;
  if (name === null || (text === null && blob === null)) return null;
  return { name, kind: attachment.text('kind') ?? 'file', bytes: attachment.number('bytes') ?? 0, text, blob };
}

function readBlocked(entry: MemberReader): BackupBlocked | null {
  const callsign = entry.requiredText('callsign');
  return callsign === null ? null : { callsign, note: entry.text('note'), createdAt: entry.time('createdAt') ?? 0 };
}

function readCoverage(entry: MemberReader): BackupCoverage | null {
  const latitude = entry.number('latitude');
  const longitude = entry.number('longitude');
  // The limits themselves are valid, so a latitude of 90 or a longitude of -180 passes.
  if (latitude === null || longitude === null || Math.abs(latitude) > 90 || Math.abs(longitude) > 180) {
    return entry.skip('', 'Missing or out-of-range coordinates. Entry skipped.');
  }
  // Hits are rounded down and at least 1. For hits 2.5 and extra 9 this gives 2, and extra is then
  // capped to 2; hits 0 gives 1.
  const hits = Math.max(1, Math.floor(entry.number('hits') ?? 1));
  // All hits of a cell may be extra ones: copies through another digipeater than the packets' first.
  const extra = Math.min(hits, Math.max(0, Math.floor(entry.number('extra') ?? 0)));
  const digi = entry.text('digi');
  return {
    latitude,
    longitude,
    hits,
    firstAt: entry.time('firstAt') ?? 0,
    lastAt: entry.time('lastAt') ?? 0,
    ...(digi !== null && { digi }),
    ...(extra > 0 && { extra }),
  };
}

/**
 * NaN fails the comparison, while negative times and fractions pass.
 */
function isTime(value: unknown): value is number {
  return typeof value === 'number' && Math.abs(value) <= MAX_TIME_MS;
}

/** Reads the members of one object of the file and notes what is wrong with them under their place in it. */
class MemberReader {
  readonly members: Members;
  /** Shared by all readers of a file. */
  readonly issues: BackupIssue[];
  /**
   * Empty for the file itself, "messages[2]" for the third entry of a list.
   */
  private readonly path: string;

  constructor(members: Members, path: string, issues: BackupIssue[]) {
    this.members = members;
    this.path = path;
    this.issues = issues;
  }

  note(name: string, message: string): void {
    // Empty parts are dropped before joining, so a note on a whole entry reads "messages[4]"
    // without a trailing dot.
    this.issues.push({ path: [this.path, name].filter((part) => part !== '').join('.'), message });
  }

  /** Notes why an entry can't be taken, and answers what stands for it. */
  skip(name: string, message: string): null {
    this.note(name, message);
    return null;
  }

  /** An empty text counts as none. */
  text(name: string): string | null {
    const value = this.members[name];
    return typeof value === 'string' && value !== '' ? value : null;
  }

  requiredText(name: string): string | null {
    // An empty string gets the note too, since text answers null for it.
    return this.text(name) ?? this.skip(name, NO_TEXT);
  }

  number(name: string): number | null {
    const value = this.members[name];
    // A number too large for JSON.parse, such as 1e999, arrives as Infinity and is treated as
    // missing.
    return typeof value === 'number' && Number.isFinite(value) ? value : null;
  }

  /**
   * A value that is no number gives null without a note; only a number out of range is reported.
   */
  time(name: string): number | null {
    const value = this.members[name];
    if (typeof value !== 'number') return null;
    return isTime(value) ? value : this.skip(name, NO_TIME);
  }

  object(name: string): Members | undefined {
    const value = this.members[name];
    // An absent member is normal and passes in silence, but an explicit null is noted.
    if (value === undefined || isRecord(value)) return value;
    this.note(name, 'Expected an object. Ignored.');
    return undefined;
  }

  list<Entry>(name: string, read: (entry: MemberReader) => Entry | null): readonly Entry[] | undefined {
    const value = this.members[name];
    if (value === undefined) return undefined;
    if (!Array.isArray(value)) {
      this.note(name, 'Expected an array. Ignored.');
      return undefined;
    }
    const entries: Entry[] = [];
    for (const [index, element] of value.entries()) {
      // Uses the index in the file, which can differ from the place in the result once entries
      // have been left out.
      const path = `${name}[${index}]`;
      if (!isRecord(element)) {
        this.note(path, 'Expected an object. Skipped.');
        continue;
      }
      const entry = read(new MemberReader(element, path, this.issues));
      if (entry !== null) entries.push(entry);
    }
    return entries;
  }
}
