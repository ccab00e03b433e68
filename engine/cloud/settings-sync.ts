import { API_BASE_URL } from '../../foundation/build-settings';
import { noteApp } from '../../foundation/logs/app-log';
import type { AprsStore } from '../../storage';
import type { CloudFeature, SettingsSyncer } from '../features/cloud';
import type { Holdings } from '../holdings';
import { loadUserServices } from '../start/user-services';
import type { SyncLog } from './sync-log';

const SYNC_STATE_KEY = 'sync.settings.v1';

/** Keeps the settings equal with the user's other devices: those of the configuration, and those stored beside it. */
export function exchangeSettings(
  engine: Holdings,
  cloud: CloudFeature,
  store: AprsStore,
  log: SyncLog,
): SettingsSyncer {
  const { settings } = store;
  const { installAccount, configuration, account } = engine.modules;
  return cloud.settingsSyncer({
    baseUrl: API_BASE_URL,
    auth: () => installAccount.installAuth(),
    loadState: async () => (await settings.get(SYNC_STATE_KEY)) ?? null,
    async saveState(state) {
      await settings.set(SYNC_STATE_KEY, state, engine.now());
    },
    getConfig: () => engine.config,
    applyPatch: (patch) => configuration.updateConfig(patch, { fromOtherDevice: true }),
    async readStored(keys) {
      const texts = await Promise.all(keys.map((key) => settings.get(key)));
      return Object.fromEntries(keys.map((key, i) => [key, texts[i]?.trim() ? texts[i] : null]));
    },
    async writeStored(values) {
      for (const [key, text] of Object.entries(values)) {
        if (text === null) await settings.remove(key);
        else await settings.set(key, text, engine.now());
      }
      if (await loadUserServices(engine, store)) account.syncSettingsSoon();
    },
    now: () => engine.now(),
    onStatus(syncStatus) {
      const { kind } = syncStatus;
      if (kind !== 'idle' && kind !== 'syncing') log.noteSyncOutcome('settings', kind);
      engine.publish({ syncStatus });
    },
    note: (text) => noteApp('sync', `settings: ${text}`),
  });
}
