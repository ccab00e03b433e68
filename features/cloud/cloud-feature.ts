/*
 * Gathers the cloud code behind the one object that the engine sees. The factories supply what the
 * engine doesn't: the device's secure store, the request clients and the read-here functions;
 * helpers that need no wiring pass through as they are. No instance is kept here, so a caller that
 * wants shared state has to hold on to what it was given.
 */
import type { CloudFeature } from '../../engine/features/cloud';
import { parseJson } from '../../foundation/json';
import { secureStore } from '../../native/secure-store';
import { createAccountClient } from './account/account-client';
import { deviceLabelFor } from './account/account-rules';
import { InstallIdentity } from './install-identity';
import { MissedMessages } from './missed-messages';
import { setPushWakeHandler } from './push/push-handling';
import { PushRegistration } from './push/push-registration';
import { createLeaseApi, StationLease } from './station-lease';
import { reportKey } from './station-report';
import { LiveSync } from './sync/live-sync';
import { noteReadHere, readHere, readHereSent } from './sync/read-here';
import { createRecordTransport, RecordSyncer, sendsCollection } from './sync/record-sync';
import { SettingsSyncer } from './sync/settings-sync';
import { parseState } from './sync/settings-sync-state';
import { createSyncClient } from './sync/sync-client';
import { quietList, watchedCalls } from './watched-calls';

/** What the station has to do with the back-end, and through it with the user's other devices. */
export const CLOUD: CloudFeature = {
  installIdentity: (settings, baseUrl, note) => new InstallIdentity(secureStore, settings, baseUrl, note),
  loadAccount: (options) => createAccountClient(options).load(),
  deviceLabelFor,

  // The address and the auth go to the client alone. Later spreads win, so the client's functions
  // replace any of the same name in deps.
  settingsSyncer: ({ baseUrl, auth, loadState, saveState, ...deps }) =>
    new SettingsSyncer({
      ...deps,
      ...createSyncClient({ baseUrl, auth }),
      // Outside, the state is text or null; inside, it is parsed. A first start without saved
      // state takes the same path through parseState as any other.
      loadState: async () => parseState(parseJson((await loadState()) ?? '')),
      saveState: (state) => saveState(JSON.stringify(state)),
    }),

  missedMessages: (deps) => new MissedMessages(deps),
  watchedCalls,
  quietList,

  // The read functions come after the spread, so the install can't replace them.
  recordTransport: (install) => createRecordTransport({ ...install, read: readHere, onReadSent: readHereSent }),
  recordSyncer: (deps) => new RecordSyncer(deps),
  sendsCollection,
  noteReadHere,
  liveSync: (deps) => new LiveSync(deps),
  pushRegistration: (options) => new PushRegistration(options),
  setPushWakeHandler,
  // The same deps serve twice, for the lease itself and for the calls it makes.
  stationLease: (deps) => new StationLease({ ...deps, api: createLeaseApi(deps) }),
  reportKey,
};
