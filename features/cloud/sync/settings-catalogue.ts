import type { AppConfig } from '../../../config/app-config';
import { SETTINGS, type SyncPlace } from '../../../config/settings';
import type { SyncChoice, SyncChoices } from '../../../engine/features/cloud';
import type { RecordCollection } from '../../../storage/sync/record-ledger';

/** What the user sends to their other devices, and takes over from them, as one thing. */
export interface SyncCategory {
  readonly id: string;
  readonly fields: readonly ConfigField[];
  readonly records?: readonly RecordCollection[];
  /** Keys of settings that are stored apart from the configuration. */
  readonly stored?: readonly string[];
  readonly defaultSend: boolean;
  readonly defaultReceive: boolean;
  /** It always goes both ways, and the user isn't asked. */
  readonly fixed?: true;
}

export type ConfigField = keyof AppConfig;

const BOTH = { defaultSend: true, defaultReceive: true } as const;
/** The account keeps it for a device that replaces this one; others with a station of their own don't take it. */
const SEND = { defaultSend: true, defaultReceive: false } as const;
const OFF = { defaultSend: false, defaultReceive: false } as const;

function fieldsOf(place: SyncPlace): readonly ConfigField[] {
  const keys = Object.keys(SETTINGS) as ConfigField[];
  return keys.filter((key) => SETTINGS[key].sync === place);
}

const ALL = [
  { id: 'setup', fields: fieldsOf('setup'), ...BOTH, fixed: true },
  { id: 'general', fields: fieldsOf('general'), ...BOTH },
  { id: 'messages', fields: [], records: ['threads', 'messages'], ...BOTH },
  { id: 'pins', fields: [], records: ['pins'], ...BOTH },
  { id: 'blocks', fields: [], records: ['blocks'], ...BOTH },
  { id: 'coverage', fields: [], records: ['coverage'], ...BOTH },
  { id: 'stats', fields: [], records: ['stats'], ...BOTH },
  { id: 'services', fields: [], stored: ['services.overrides'], ...BOTH },
  { id: 'station', fields: fieldsOf('station'), ...SEND },
  { id: 'beacons', fields: fieldsOf('beacons'), ...SEND },
  { id: 'radios', fields: fieldsOf('radios'), ...SEND },
  { id: 'device', fields: fieldsOf('device'), ...OFF },
] as const satisfies readonly SyncCategory[];

/** In the order in which the user chooses. */
export const CATEGORIES: readonly SyncCategory[] = ALL;

/** Those that the user is asked about. */
export const CHOSEN_CATEGORIES = ALL.flatMap((category) => ('fixed' in category ? [] : [category]));

export const SYNCED_FIELDS: readonly ConfigField[] = CATEGORIES.flatMap(({ fields }) => fields);
export const STORED_KEYS: readonly string[] = CATEGORIES.flatMap(({ stored = [] }) => stored);

// A setting's id is the name of its field, or for one that is stored apart its key after "setting.". The account keeps a
// record of each.

const CONFIG_PREFIX = 'config.';
const STORED_PREFIX = 'setting.';

export function recordKey(field: ConfigField): string {
  return CONFIG_PREFIX + field;
}

export function storedRecordKey(key: string): string {
  return STORED_PREFIX + key;
}

const STORED_BY_ID: ReadonlyMap<string, string> = new Map(STORED_KEYS.map((key) => [storedRecordKey(key), key]));

const ID_BY_RECORD: ReadonlyMap<string, string> = new Map([
  ...SYNCED_FIELDS.map((field) => [recordKey(field), field] as const),
  ...[...STORED_BY_ID.keys()].map((id) => [id, id] as const),
]);

const CATEGORY_BY_ID: ReadonlyMap<string, SyncCategory> = new Map(
  CATEGORIES.flatMap((category) => idsOf(category).map((id) => [id, category] as const)),
);

/** Null for what this build doesn't know, or never exchanges. */
export function idOf(key: string): string | null {
  return ID_BY_RECORD.get(key) ?? null;
}

/** The key under which a setting is stored apart from the configuration; null for one of its fields. */
export function storedKeyOf(id: string): string | null {
  return STORED_BY_ID.get(id) ?? null;
}

export function idsOf({ fields, stored = [] }: SyncCategory): readonly string[] {
  return [...fields, ...stored.map(storedRecordKey)];
}

/** What the user chose for a category, or holds until they do. */
export function choiceIn(choices: SyncChoices, { id, fixed, defaultSend, defaultReceive }: SyncCategory): SyncChoice {
  if (fixed) return { send: true, receive: true };
  return choices[id] ?? { send: defaultSend, receive: defaultReceive };
}

export function choiceForId(choices: SyncChoices, id: string): SyncChoice {
  const category = CATEGORY_BY_ID.get(id);
  return category ? choiceIn(choices, category) : { send: false, receive: false };
}
