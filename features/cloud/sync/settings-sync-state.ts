import type { AppConfig, ConfigPatch } from '../../../config/app-config';
import { overOwnChannels } from '../../../config/foreign-channels';
import { normalizeConfig } from '../../../config/load-config';
import type { SyncChoice, SyncChoices } from '../../../engine/features/cloud';
import { fnv1a32 } from '../../../foundation/fnv-hash';
import { isRecord, parseJson } from '../../../foundation/json';
import { isFiniteNumber, textsOf } from '../../../foundation/state/stored-values';
import type { SyncRecord } from '../../../storage/sync/record-ledger';
import {
  CATEGORIES,
  type ConfigField,
  choiceForId,
  choiceIn,
  idOf,
  idsOf,
  recordKey,
  STORED_KEYS,
  SYNCED_FIELDS,
  type SyncCategory,
  storedKeyOf,
  storedRecordKey,
} from './settings-catalogue';

/** What this device remembers of its exchange with the account. Every function here makes a new state of an older one. */
export interface SettingsSyncState {
  /** Where the next pull goes on; 0 fetches everything. */
  readonly cursor: number;
  readonly versions: Readonly<Record<string, number>>;
  /** The ids that wait to be sent, in the order in which they changed. */
  readonly dirty: readonly string[];
  /** Of the categories that the user has decided on. */
  readonly choices: SyncChoices;
  /** Fingerprints of the settings that are stored apart: nobody tells when one of them changes. */
  readonly seen: Readonly<Record<string, string>>;
  readonly account: string | null;
  /** How far back this device offers its messages to the others; null offers all. */
  readonly messageHistoryDays: number | null;
}

export const EMPTY_STATE: SettingsSyncState = {
  cursor: 0,
  versions: {},
  dirty: [],
  choices: {},
  seen: {},
  account: null,
  messageHistoryDays: null,
};

/** By key, the text of settings that are stored apart; null where there is none. */
export type StoredSettings = Readonly<Record<string, string | null>>;

export interface AppliedPull {
  readonly patch: ConfigPatch;
  /** Null removes the setting. */
  readonly storedPatch: StoredSettings;
  readonly state: SettingsSyncState;
  /** For the log. */
  readonly notes: readonly string[];
}

const MAX_VALUE_CHARS = 65_536;

/** They lose the names of links that aren't here, so they are taken anew once links have come. */
const NAMING_LINKS: readonly ConfigField[] = ['beacons', 'savedPackets', 'messageSendVia', 'messageGroups'];

export function choiceFor({ choices }: SettingsSyncState, category: SyncCategory): SyncChoice {
  return choiceIn(choices, category);
}

export function recordLocalChange(
  state: SettingsSyncState,
  before: AppConfig,
  after: AppConfig,
  now: number,
): SettingsSyncState {
  return bumped(
    state,
    SYNCED_FIELDS.filter((field) => !sameValue(before[field], after[field])),
    now,
  );
}

/** Finds out which of the settings that are stored apart have changed since the last time. */
export function noteStored(state: SettingsSyncState, stored: StoredSettings, now: number): SettingsSyncState {
  const seen = { ...state.seen };
  const fresh: string[] = [];
  const changed: string[] = [];
  for (const key of STORED_KEYS) {
    const id = storedRecordKey(key);
    const text = stored[key] ?? null;
    const print = fingerprint(text);
    if (seen[id] === print) continue;
    if (seen[id] !== undefined) changed.push(id);
    // Before the first pull nobody knows whether the account has one: the seeding sends it if not.
    else if (text !== null && state.cursor > 0 && sends(state, id)) fresh.push(id);
    seen[id] = print;
  }
  return bumped(offered({ ...state, seen }, fresh), changed, now);
}

/** Takes over what the account's other devices have sent. */
export function applyPull(
  state: SettingsSyncState,
  config: AppConfig,
  records: readonly SyncRecord[],
  cursor: number,
): AppliedPull {
  const versions = new Map(Object.entries(state.versions));
  const dirty = new Set(state.dirty);
  const seen = { ...state.seen };
  const incoming = new Map<ConfigField, unknown>();
  const merged: ConfigPatch = {};
  const storedPatch: Record<string, string | null> = {};
  const take = (id: string, version: number) => {
    versions.set(id, version);
    dirty.delete(id);
  };

  for (const { key, version, deleted, value } of records) {
    const id = idOf(key);
    if (id === null || !choiceForId(state.choices, id).receive) continue;
    const known = versions.get(id) ?? 0;
    const storedKey = storedKeyOf(id);
    if (storedKey !== null) {
      if (version <= known) continue;
      const text = deleted ? null : value;
      storedPatch[storedKey] = text;
      seen[id] = fingerprint(text);
      take(id, version);
      continue;
    }

    const field = id as ConfigField;
    const sent = deleted || value === null ? undefined : parsed(value);
    // A fault on the way, or a build that keeps something else there: the setting stays as it is.
    if (typeof sent !== typeof config[field]) continue;
    const meant = mergeByMeaning(field, { ...config, ...merged }[field], sent);
    if (meant) {
      Object.assign(merged, meant);
      const isAgreed = sameValue(meant[field], sent);
      versions.set(id, Math.max(known, version) + (isAgreed ? 0 : 1));
      // The account has to learn what came out.
      if (!isAgreed) dirty.add(id);
    } else if (version > known) {
      incoming.set(field, sent);
      take(id, version);
    }
  }

  const received = Object.fromEntries(incoming);
  if (!choiceForId(state.choices, 'channels').receive) {
    for (const field of ['beacons', 'savedPackets'] as const) {
      if (incoming.has(field)) received[field] = overOwnChannels(received[field], config[field], config.channels);
    }
  }
  // Another build may have sent it, so it is read like what another build has stored.
  const fitted = normalizeConfig({ ...config, ...merged, ...received }, null);
  const taken = [...Object.keys(merged), ...incoming.keys()] as ConfigField[];
  const changed = taken.filter((field) => !sameValue(fitted[field], config[field]));
  for (const field of NAMING_LINKS) {
    const isWhole = !incoming.has(field) || sameValue(fitted[field], incoming.get(field));
    if (!isWhole) versions.set(field, versions.get(field)! - 1);
  }
  return {
    patch: pick(fitted, changed),
    storedPatch,
    state: {
      ...state,
      cursor: changed.includes('channels') ? 0 : Math.max(state.cursor, cursor),
      versions: Object.fromEntries(versions),
      dirty: [...dirty],
      seen,
    },
    notes: [...incoming].flatMap(([field, sent]) => fittedNote(field, sent, fitted[field]) ?? []),
  };
}

/** After the first pull, offers what the account turned out to lack. */
export function seedMissing(
  state: SettingsSyncState,
  pulledKeys: ReadonlySet<string>,
  stored: StoredSettings,
): SettingsSyncState {
  const missing = CATEGORIES.flatMap(idsOf).filter((id) => {
    const storedKey = storedKeyOf(id);
    return sends(state, id) && !pulledKeys.has(recordKeyOf(id)) && (storedKey === null || stored[storedKey] != null);
  });
  return offered(state, missing);
}

export function buildPush(state: SettingsSyncState, config: AppConfig, stored: StoredSettings): readonly SyncRecord[] {
  return (
    state.dirty
      .filter((id) => sends(state, id))
      .map((id) => {
        const version = state.versions[id] ?? 0;
        const storedKey = storedKeyOf(id);
        const text =
          storedKey === null ? JSON.stringify(config[id as ConfigField] ?? null) : (stored[storedKey] ?? null);
        return { key: recordKeyOf(id), version, deleted: text === null, value: text ?? '' };
      })
      // What was deleted in its first version was never anywhere.
      .filter(({ value, deleted, version }) => value.length <= MAX_VALUE_CHARS && !(deleted && version <= 1))
  );
}

/** What has changed again since it was sent still has to go out. */
export function afterPush(state: SettingsSyncState, sent: readonly SyncRecord[]): SettingsSyncState {
  const versions = new Map(sent.map(({ key, version }) => [idOf(key), version]));
  return { ...state, dirty: state.dirty.filter((id) => versions.get(id) !== (state.versions[id] ?? 0)) };
}

export function setChoice(state: SettingsSyncState, categoryId: string, choice: SyncChoice): SettingsSyncState {
  const category = CATEGORIES.find(({ id }) => id === categoryId);
  if (!category || category.fixed) return state;
  const before = choiceFor(state, category);
  const ids = idsOf(category);
  const next = { ...state, choices: { ...state.choices, [categoryId]: choice } };
  const sending = choice.send
    ? offered(next, before.send ? [] : ids)
    : { ...next, dirty: next.dirty.filter((id) => !ids.includes(id)) };
  return choice.receive && !before.receive ? { ...sending, cursor: 0 } : sending;
}

/** What this device knows of one account says nothing about another. */
export function forAnotherAccount(state: SettingsSyncState, account: string): SettingsSyncState {
  const { choices, messageHistoryDays } = state;
  return { ...EMPTY_STATE, account, choices, messageHistoryDays };
}

/** A state out of whatever was stored. */
export function parseState(value: unknown): SettingsSyncState {
  if (!isRecord(value)) return EMPTY_STATE;
  const { cursor, versions, dirty, choices, seen, account, messageHistoryDays } = value;
  return {
    cursor: isFiniteNumber(cursor) && cursor >= 0 ? cursor : 0,
    versions: entriesOf(versions, isFiniteNumber),
    dirty: textsOf(dirty),
    choices: entriesOf(choices, isChoice),
    seen: entriesOf(seen, (print) => typeof print === 'string'),
    account: typeof account === 'string' ? account : null,
    messageHistoryDays: isFiniteNumber(messageHistoryDays) && messageHistoryDays > 0 ? messageHistoryDays : null,
  };
}

/** "3:1a47e90b" for "abc": its length, and its FNV-1a hash of 32 bits. */
export function fingerprint(text: string | null): string {
  return text === null ? 'none' : `${text.length}:${fnv1a32(text).toString(16)}`;
}

function sends({ choices }: SettingsSyncState, id: string): boolean {
  return choiceForId(choices, id).send;
}

function recordKeyOf(id: string): string {
  return storedKeyOf(id) === null ? recordKey(id as ConfigField) : id;
}

/** These have changed here just now, and are newer than whatever the account has. */
function bumped(state: SettingsSyncState, changed: readonly string[], now: number): SettingsSyncState {
  if (changed.length === 0) return state;
  const versions = changed.map((id) => [id, Math.max(now, (state.versions[id] ?? 0) + 1)] as const);
  return {
    ...state,
    versions: { ...state.versions, ...Object.fromEntries(versions) },
    dirty: [...new Set([...state.dirty, ...changed.filter((id) => sends(state, id))])],
  };
}

/** These go to the account, which keeps its own where that is newer. */
function offered(state: SettingsSyncState, ids: readonly string[]): SettingsSyncState {
  if (ids.length === 0) return state;
  const versions = ids.map((id) => [id, Math.max(1, state.versions[id] ?? 0)] as const);
  return {
    ...state,
    versions: { ...state.versions, ...Object.fromEntries(versions) },
    dirty: [...new Set([...state.dirty, ...ids])],
  };
}

function sameValue(one: unknown, other: unknown): boolean {
  return Object.is(one, other) || JSON.stringify(one ?? null) === JSON.stringify(other ?? null);
}

/** Who has been through the introduction, or has agreed to the terms, has done so on all devices. */
function mergeByMeaning(field: ConfigField, local: unknown, sent: unknown): ConfigPatch | null {
  if (field === 'onboardingCompleted') return { onboardingCompleted: local === true || sent === true };
  if (field !== 'licenseAgreedAt') return null;
  const agreed = [local, sent].filter((time) => isFiniteNumber(time) && time > 0) as number[];
  return { licenseAgreedAt: agreed.length > 0 ? Math.min(...agreed) : isFiniteNumber(local) ? local : 0 };
}

const NOTED_CHARS = 24;

function fittedNote(field: ConfigField, sent: unknown, fitted: unknown): string | null {
  if ((field !== 'language' && field !== 'longMessages') || sameValue(sent, fitted)) return null;
  const found = JSON.stringify(sent).slice(0, NOTED_CHARS);
  return `${field} ${found} from another device is not in this build: using ${JSON.stringify(fitted)}`;
}

/** Undefined for what is no JSON. */
function parsed(text: string): unknown {
  const value = parseJson(text);
  return value === null && text.trim() !== 'null' ? undefined : value;
}

function pick(config: AppConfig, fields: readonly ConfigField[]): ConfigPatch {
  return Object.fromEntries(fields.map((field) => [field, config[field]]));
}

function entriesOf<T>(value: unknown, isEntry: (entry: unknown) => entry is T): Readonly<Record<string, T>> {
  const entries = Object.entries(isRecord(value) ? value : {});
  return Object.fromEntries(entries.filter((entry): entry is [string, T] => isEntry(entry[1])));
}

function isChoice(value: unknown): value is SyncChoice {
  return isRecord(value) && typeof value.send === 'boolean' && typeof value.receive === 'boolean';
}
