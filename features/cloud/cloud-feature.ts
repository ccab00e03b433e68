import type { CloudFeature } from '../../engine/features/cloud';
import { parseJson } from '../../foundation/json';
import { secureStore } from '../../native/secure-store';
import { createAccountClient } from './account-client';
import { deviceLabelFor } from './account-rules';
import { InstallIdentity } from './install-identity';
import { LiveSync } from './live-sync';
import { MissedMessages } from './missed-messages';
import { setPushWakeHandler } from './push-handling';
import { PushRegistration } from './push-registration';
import { noteReadHere, readHere, readHereSent } from './read-here';
import { createRecordTransport, RecordSyncer, sendsCollection } from './record-sync';
import { SettingsSyncer } from './settings-sync';
import { parseState } from './settings-sync-state';
import { createLeaseApi, StationLease } from './station-lease';
import { reportKey } from './station-report';
import { createSyncClient } from './sync-client';
import { quietList, watchedCalls } from './watched-calls';

/** What the station has to do with the back-end, and through it with the user's other devices. */
export const CLOUD: CloudFeature = {
  installIdentity: (settings, baseUrl, note) => new InstallIdentity(secureStore, settings, baseUrl, note),
  loadAccount: (options) => createAccountClient(options).load(),
  deviceLabelFor,

  settingsSyncer: ({ baseUrl, auth, loadState, saveState, ...deps }) =>
    new SettingsSyncer({
      ...deps,
      ...createSyncClient({ baseUrl, auth }),
      loadState: async () => parseState(parseJson((await loadState()) ?? '')),
      saveState: (state) => saveState(JSON.stringify(state)),
    }),

  missedMessages: (deps) => new MissedMessages(deps),
  watchedCalls,
  quietList,

  recordTransport: (install) => createRecordTransport({ ...install, read: readHere, onReadSent: readHereSent }),
  recordSyncer: (deps) => new RecordSyncer(deps),
  sendsCollection,
  noteReadHere,
  liveSync: (deps) => new LiveSync(deps),
  pushRegistration: (options) => new PushRegistration(options),
  setPushWakeHandler,
  stationLease: (deps) => new StationLease({ ...deps, api: createLeaseApi(deps) }),
  reportKey,
};
