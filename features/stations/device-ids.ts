/*
 * Finds the device behind an APRS destination call or a Mic-E comment, and looks after the
 * database this needs. `DeviceIds` loads the stored file at start and replaces its database only
 * when a downloaded text can be parsed. The lookup functions get the database as an argument, ask
 * it first and then fall back to the built-in entries for this app. Their answers are remembered
 * per database object, so those of an old database are not used for a new one.
 */
import { DEFAULT_DEVICE_ID_URL } from '../../config/app-config';
import {
  QUILVANE_MICE_SUFFIXES,
  QUILVANE_TOCALL_ANDROID,
  QUILVANE_TOCALL_BROWSER,
  QUILVANE_TOCALL_IOS,
  QUILVANE_TOCALL_LINUX,
  QUILVANE_TOCALL_MACOS,
  QUILVANE_TOCALL_WINDOWS,
} from '../../config/app-tocall';
import {
  type DeviceIdDatabase,
  type DeviceInfo,
  lookupMicEDevice,
  lookupTocall,
  parseDeviceIdDatabase,
} from '../../core';
import { asError } from '../../foundation/as-error';
import { t } from '../../foundation/locale/language';
import { isYoungerThan } from '../../foundation/time/stored-time';
import { within } from '../../foundation/within';
import type { SettingsStore } from '../../storage';
import { OWN_VENDOR } from './device-label';

/**
 * Seven days: 7 × 24 × 3,600,000 milliseconds.
 */
export const DEVICE_ID_MAX_AGE_MS = 604_800_000;
const DOWNLOAD_TIMEOUT_MS = 20_000;

/**
 * The text is stored as it was downloaded, so a start parses it in the same way as a download.
 */
const FILE_KEY = 'deviceIds.raw';
const FETCHED_AT_KEY = 'deviceIds.fetchedAt';

/** How the database that names the devices behind destination calls is doing. */
export interface DeviceIdStatus {
  readonly generatedAt: string | null;
  /**
   * The `now` given to the update that brought the database, not the time at which the database
   * was generated.
   */
  readonly fetchedAt: number | null;
  readonly entryCount: number;
  readonly updating: boolean;
  readonly error: string | null;
}

/**
 * The same values that a new `DeviceIds` reports before anything is loaded.
 */
export const NO_DEVICE_IDS: DeviceIdStatus = {
  generatedAt: null,
  fetchedAt: null,
  entryCount: 0,
  updating: false,
  error: null,
};

export interface MicEDeviceMatch {
  readonly info: DeviceInfo;
  /** The comment without the characters that name the device. */
  readonly comment: string;
}

/** Keeps the public database of APRS devices, and fetches a newer one when asked. */
export class DeviceIds {
  private readonly settings: Pick<SettingsStore, 'get' | 'set'>;
  /**
   * Null until a file was read successfully. After that it is only replaced by another database,
   * never cleared.
   */
  private current: DeviceIdDatabase | null = null;
  private fetchedAt: number | null = null;
  private updating = false;
  private error: string | null = null;

  constructor(settings: Pick<SettingsStore, 'get' | 'set'>) {
    this.settings = settings;
  }

  status(): DeviceIdStatus {
    const { current, fetchedAt, updating, error } = this;
    const entryCount = current?.entries.length ?? 0;
    return { generatedAt: current?.generatedAt ?? null, fetchedAt, entryCount, updating, error };
  }

  /** The database itself, from which windows answer at once. */
  database(): DeviceIdDatabase | null {
    return this.current;
  }

  /**
   * Without a stored file the time isn't read either. A file that can't be parsed leaves `current`
   * null, which `isStale` reports as old whatever the stored time says.
   */
  async load(): Promise<void> {
    try {
      const file = await this.settings.get(FILE_KEY);
      if (file === undefined) return;
      this.adopt(file);
      const fetchedAt = await this.settings.get(FETCHED_AT_KEY);
      // A missing time becomes NaN and an empty one 0, and both end up as null.
      this.fetchedAt = Number(fetchedAt) || null;
    } catch {
      // Stations then show no device until the next download.
    }
  }

  isStale(now: number): boolean {
    return !this.current || !isYoungerThan(DEVICE_ID_MAX_AGE_MS, this.fetchedAt, now);
  }

  /** A problem text, or null. */
  async update(url: string, now: number): Promise<string | null> {
    // The check and the flag come before the first `await`, so two calls in a row can't both start
    // a download. For the second call null means that nothing was done, not that a download
    // succeeded.
    if (this.updating) return null;
    this.updating = true;
    this.error = null;
    try {
      this.error = await this.download(url.trim() || DEFAULT_DEVICE_ID_URL, now);
    } catch (error) {
      // `fetchText` turns failed requests into texts itself, so this catches other failures, such
      // as a rejected write to the settings. The new database is already in use by then.
      this.error = asError(error).message;
    } finally {
      // Has to happen on every way out, since a flag left on would turn away all later updates.
      this.updating = false;
    }
    return this.error;
  }

  /**
   * The text is adopted before it is stored, so an answer that is no database never overwrites the
   * last good file.
   */
  private async download(url: string, now: number): Promise<string | null> {
    const file = await fetchText(url);
    if ('problem' in file) return file.problem;
    if (!this.adopt(file.text)) return t('deviceIds.error.notDatabase');
    this.fetchedAt = now;
    // The file goes before its time. If the second write fails, the older time stays next to the
    // newer file, and the next start takes the database for older than it is.
    await this.settings.set(FILE_KEY, file.text, now);
    await this.settings.set(FETCHED_AT_KEY, String(now), now);
    return null;
  }

  /**
   * The result tells whether this text was taken, not whether there is a database: after a bad
   * text the previous one stays.
   */
  private adopt(file: string): boolean {
    const database = readDatabase(file);
    this.current = database ?? this.current;
    return database !== null;
  }
}

function fetchText(url: string): Promise<{ readonly text: string } | { readonly problem: string }> {
  // The time limit covers the body as well as the response headers, since both are awaited in
  // here.
  return within(DOWNLOAD_TIMEOUT_MS, async (signal) => {
    try {
      const response = await fetch(url, { signal });
      if (!response.ok) return { problem: t('engine.fetch.status', { status: response.status }) };
      return { text: await response.text() };
    } catch {
      // A timeout and a lost connection both end up here, and only the signal tells them apart.
      return { problem: t(signal.aborted ? 'deviceIds.error.timeout' : 'engine.fetch.unreachable') };
    }
  });
}

/**
 * Broken JSON and JSON that holds no device database both come out as null.
 */
function readDatabase(file: string): DeviceIdDatabase | null {
  try {
    return parseDeviceIdDatabase(JSON.parse(file));
  } catch {
    return null;
  }
}

// ---- Lookups.

/** So that stations running this app are known before the first download. */
const OWN_DEVICES: ReadonlyMap<string, Omit<DeviceInfo, 'vendor' | 'matched'>> = new Map([
  [QUILVANE_TOCALL_ANDROID, ownApp('Android', 'Android')],
  [QUILVANE_TOCALL_IOS, ownApp('iOS', 'iOS')],
  [QUILVANE_TOCALL_BROWSER, ownSoftware('web', 'Browser')],
  [QUILVANE_TOCALL_WINDOWS, ownSoftware('Windows', 'Windows')],
  [QUILVANE_TOCALL_LINUX, ownSoftware('Linux', 'Linux/Unix')],
  [QUILVANE_TOCALL_MACOS, ownSoftware('macOS', 'macOS')],
]);

/**
 * The vendor and the matched call are missing here because `ownDevice` adds them. `ownApp('iOS',
 * 'iOS')` gives the model "Quilvane (iOS)".
 */
function ownApp(build: string, os: string) {
  return { model: `Quilvane (${build})`, os, deviceClass: 'app', className: 'Mobile app' };
}

function ownSoftware(build: string, os: string) {
  return { model: `Quilvane (${build})`, os, deviceClass: 'software', className: 'Desktop software' };
}

/** Lists ask about thousands of stations at a time, and a database has hundreds of patterns. */
interface Answers {
  /**
   * Null is an answer too: the call was looked up and has no device, so it isn't searched for
   * again.
   */
  readonly tocalls: Map<string, DeviceInfo | null>;
  readonly comments: Map<string, MicEDeviceMatch | null>;
}

/**
 * The keys are weak, so a replaced database and its answers can be freed together once nothing
 * else holds it.
 */
const ANSWERS = new WeakMap<DeviceIdDatabase, Answers>();
/** Some stations put a reading into every comment, which would be remembered forever. */
const MOST_ANSWERS = 20_000;

/**
 * Calls are compared trimmed and in capitals, and a blank one has no device. Without a database
 * nothing is remembered, since the built-in entries take just one map lookup.
 */
export function lookupDevice(database: DeviceIdDatabase | null, tocall: string | null): DeviceInfo | null {
  const call = tocall?.trim().toUpperCase();
  if (!call) return null;
  if (!database) return ownDevice(call);
  return remember(answersOf(database).tocalls, call, () => lookupTocall(database, call) ?? ownDevice(call));
}

/**
 * The comment is passed on untouched, because the code for the device sits in its last characters.
 */
export function lookupMicE(database: DeviceIdDatabase | null, comment: string | null): MicEDeviceMatch | null {
  if (!comment) return null;
  if (!database) return ownMicEDevice(comment);
  return remember(
    answersOf(database).comments,
    comment,
    () => lookupMicEDevice(database, comment) ?? ownMicEDevice(comment),
  );
}

function ownDevice(call: string): DeviceInfo | null {
  const own = OWN_DEVICES.get(call);
  return own ? { vendor: OWN_VENDOR, ...own, matched: call } : null;
}

function ownMicEDevice(comment: string): MicEDeviceMatch | null {
  const matched = QUILVANE_MICE_SUFFIXES.find((suffix) => comment.endsWith(suffix));
  if (matched === undefined) return null;
  const info = {
    vendor: OWN_VENDOR,
    model: 'Quilvane',
    os: null,
    deviceClass: 'app',
    className: 'Mobile app',
    matched,
  };
  // For "On the road ^A" the suffix has two characters, so the slice leaves "On the road " and the
  // trim removes the last space.
  return { info, comment: comment.slice(0, -matched.length).trim() };
}

function answersOf(database: DeviceIdDatabase): Answers {
  const known = ANSWERS.get(database);
  if (known) return known;
  const none: Answers = { tocalls: new Map(), comments: new Map() };
  ANSWERS.set(database, none);
  return none;
}

/**
 * Undefined stands for a question not asked yet, so `ask` must give null, not undefined, when
 * there is no answer.
 */
function remember<Answer>(answers: Map<string, Answer>, question: string, ask: () => Answer): Answer {
  const known = answers.get(question);
  if (known !== undefined) return known;
  // Drops all answers at once before the limit would be passed. They are simply worked out again
  // when next asked for.
  if (answers.size >= MOST_ANSWERS) answers.clear();
  const answer = ask();
  answers.set(question, answer);
  return answer;
}
