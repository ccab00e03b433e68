import { isRecord } from '../../foundation/json';
import { DELETED_KEY } from '../messages/deleted-messages';
import type { SettingsStore } from '../settings-store';
import { MENDED_FROM_KEY, NEWER_KEPT_KEY } from '../sql';
import type { BackupDeviceData, BackupFile, JsonObject } from './backup-file';
import type { BackupImportOptions, DeviceConfigFields, ImportCounts } from './backup-options';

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
  DELETED_KEY,
  MENDED_FROM_KEY,
  NEWER_KEPT_KEY,
];

/** Secrets. Older versions kept them among the settings; no backup may hold them, and none is taken from one. */
export const CREDENTIAL_SETTING_KEYS: readonly string[] = ['api.install', 'winlink.password'];

/** Settings that mean something on one device only; they are taken from a file when the user asks for it. */
export const DEVICE_SETTING_KEYS: readonly string[] = ['messaging.wireIdCounter', 'account.deviceName'];

type Entries<Value> = [key: string, value: Value][];

export async function exportSettings(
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
    if (CACHE_SETTING_KEYS.includes(key) || CREDENTIAL_SETTING_KEYS.includes(key)) continue;
    const value = expandValue(record.value);
    if (DEVICE_SETTING_KEYS.includes(key)) {
      deviceSettings.push([key, value]);
      deviceUpdatedAt.push([key, record.updatedAt]);
      continue;
    }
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

export async function importSettings(
  store: SettingsStore,
  file: BackupFile,
  options: BackupImportOptions,
  counts: ImportCounts,
): Promise<void> {
  if (!file.settings) return;
  const { mode, now, includeDevice, deviceConfigFields = {} } = options;
  const applyAll = async (settings: JsonObject, updatedAt: { readonly [key: string]: number } = {}, path: string) => {
    const changedAt = new Map(Object.entries(updatedAt));
    for (const [key, value] of Object.entries(settings)) {
      if (CREDENTIAL_SETTING_KEYS.includes(key)) continue;
      const refusal = refusalOf(key, value, deviceConfigFields);
      if (refusal) {
        counts.issues.push({ path: `${path}.${key}`, message: refusal });
        continue;
      }
      const text = typeof value === 'string' ? value : JSON.stringify(value);
      // A file from a device whose clock runs ahead must not win over every later change.
      const stamp = Math.min(changedAt.get(key) ?? now, now);
      const applied = mode === 'restore' ? await store.set(key, text, now) : await store.setIfNewer(key, text, stamp);
      if (applied) counts.settingsApplied++;
      else counts.settingsSkipped++;
    }
  };
  const settings = includeDevice
    ? withDeviceFields(file.settings, file.device)
    : await withOwnFields(file.settings, store, deviceConfigFields);
  await applyAll(settings, file.settingsUpdatedAt, 'settings');
  if (includeDevice && file.device?.settings) {
    await applyAll(file.device.settings, file.device.settingsUpdatedAt, 'device.settings');
  }
}

function refusalOf(key: string, value: unknown, deviceConfigFields: DeviceConfigFields): string | null {
  if (value === null) return 'Empty (null). Ignored; the value on this device is kept.';
  if (fieldsOf(deviceConfigFields, key) && !isRecord(value)) {
    return 'Expected an object. Ignored; the value on this device is kept.';
  }
  return null;
}

/** The file's settings with the fields of the device that wrote it. */
function withDeviceFields(settings: JsonObject, device: BackupDeviceData = {}): JsonObject {
  const merged = { ...settings };
  for (const [key, fields] of Object.entries(device.configFields ?? {})) {
    const value = merged[key];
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
    if (!isRecord(value)) continue;
    const { own } = splitFields(expandValue((await store.get(key)) ?? ''), fields);
    merged[key] = { ...(splitFields(value, fields).shared as JsonObject), ...own };
  }
  return merged;
}

/** A setting's key may be any text, also one that every object answers to. */
function fieldsOf(deviceConfigFields: DeviceConfigFields, key: string): readonly string[] | undefined {
  return Object.hasOwn(deviceConfigFields, key) ? deviceConfigFields[key] : undefined;
}

/** Takes the fields that belong to one device out of a setting's object. */
function splitFields(value: unknown, fields: readonly string[] = []): { shared: unknown; own: JsonObject | null } {
  if (!isRecord(value)) return { shared: value, own: null };
  const own = Object.entries(value).filter(([name]) => fields.includes(name));
  const shared = Object.entries(value).filter(([name]) => !fields.includes(name));
  return { shared: Object.fromEntries(shared), own: own.length > 0 ? Object.fromEntries(own) : null };
}

/** Settings are stored as text; those that hold JSON stand in the file as what they are. */
function expandValue(text: string): unknown {
  if (!/^\s*[{[]/.test(text)) return text;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
