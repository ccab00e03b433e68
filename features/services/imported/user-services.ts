import { noteApp } from '../../../foundation/logs/app-log';
import { timeOfDay } from '../../../foundation/time/timing';
import type { SettingsStore } from '../../../storage';
import { BUILT_IN_SERVICES } from '../built-in';
import type { ManifestIssue, ServiceManifest } from '../manifest';
import {
  buildServiceBundle,
  readServiceBundle,
  restoreStrippedKeys,
  serializeServiceBundle,
  type WrittenBy,
} from './service-bundle';

// The services that the operator has added or changed are kept as the text of a service directory file.

const STORED_AT = 'services.overrides';

export interface UserServicesLoad {
  readonly services: readonly ServiceManifest[];
  readonly issues: readonly ManifestIssue[];
  /** An older form was brought up to date and stored again. */
  readonly rewritten: boolean;
}

interface LoadOptions extends Partial<WrittenBy> {
  readonly builtIns?: readonly ServiceManifest[];
}

/** A text that can't be read stays where it is, so that nothing is lost while the operator looks for the fault. */
export async function loadUserServices(
  settings: Pick<SettingsStore, 'get' | 'set' | 'remove'>,
  { builtIns = BUILT_IN_SERVICES, now = timeOfDay(), appVersion }: LoadOptions = {},
): Promise<UserServicesLoad> {
  const text = (await settings.get(STORED_AT)) ?? '';
  if (text.trim() === '') return { services: [], issues: [], rewritten: false };
  const { bundle, issues } = readServiceBundle(text, builtIns);
  if (!bundle) return { services: [], issues, rewritten: false };
  const { services, stale } = restoreStrippedKeys(bundle, builtIns);
  if (!stale) return { services, issues: [], rewritten: false };
  // A store that refuses leaves the old text, and the next start tries again.
  const rewritten = await saveUserServices(settings, services, { now, appVersion }).then(
    () => true,
    (error: unknown) => {
      noteApp('services', `own services not brought up to date: ${error instanceof Error ? error.message : error}`);
      return false;
    },
  );
  return { services, issues: [], rewritten };
}

export async function saveUserServices(
  settings: Pick<SettingsStore, 'set' | 'remove'>,
  services: readonly ServiceManifest[],
  written: WrittenBy,
): Promise<void> {
  if (services.length === 0) return clearUserServices(settings);
  await settings.set(STORED_AT, serializeServiceBundle(buildServiceBundle(services, written)), written.now);
}

export async function clearUserServices(settings: Pick<SettingsStore, 'remove'>): Promise<void> {
  await settings.remove(STORED_AT);
}
