import type { EngineFeatures } from '../engine/features';
import type { LinkList, LinkListsFeature } from '../engine/features/link-lists';
import type { AudioListening } from '../engine/features/listening';
import type { LocationFeature } from '../engine/features/location';
import type { ReportsFeature } from '../engine/features/reports';
import type { UpdatesFeature } from '../engine/features/updates';
import { PacketTerminalRuntime } from '../features/packet-sessions/packet-terminal-runtime';
import type { LatLon } from '../foundation/great-circle';
import { Published } from '../seam/service';

/**
 * A factory, as the engine expects one; what it is called with is ignored.
 */
export const noBeacons: EngineFeatures['beacons'] = () => ({
  isRunning: false,
  lacksGps: false,
  isSending: false,
  // Starting answers false, in keeping with `isRunning`, which stays false as well.
  start: async () => false,
  stop() {},
  async tick() {},
  // The text is the reason why nothing was sent.
  beaconNow: async () => 'not in this test',
  beaconProfileNow: async () => 'not in this test',
  async processFix() {},
  adoptBackgroundFeed() {},
  releaseBackground() {},
  noteGpsBlocked() {},
  emergencyNow: async () => 'not in this test',
  sendAllClear: async () => false,
  clearEmergency() {},
});

export const NO_NETS: EngineFeatures['nets'] = {
  cachedNets: async () => null,
  // A failure is answered rather than thrown, and without cached nets to fall back on.
  refreshNets: async () => ({ kind: 'failed', reason: 'unreachable', cached: null }),
};

/** A station without a receiver stands where its beacon says it does. */
export function fixedLocation(now: () => number = Date.now): LocationFeature {
  // Belongs to one call of `fixedLocation`. NO_FEATURES calls it once on loading, so engines that
  // use that object share the home; call it anew for one of their own.
  let home: LatLon | null = null;
  return {
    startDesktopGps() {},
    async warmLocation() {},
    iosAccess: async () => null,
    // Null until a home is set. After that the fix carries the time of asking, but is marked as
    // not fresh.
    cachedFix: () => home && { ...home, timestamp: now(), fresh: false },
    latestPosition: () => null,
    positionSource: () => null,
    setFixedHome(next) {
      home = next;
    },
    // Hands back a function for unsubscribing, though the listener is not called.
    subscribePosition: () => () => {},
  };
}

const nothing = () => {};

/**
 * Callers get a new empty object each time, so adding fields to one doesn't affect the next.
 */
const noFields = () => ({});

const NO_REPORTS: ReportsFeature = {
  setAnalyticsConsent: nothing,
  trackEvent: nothing,
  trackAppOpen: nothing,
  trackFailure: nothing,
  trackMissedMessagesFiled: nothing,
  trackHistoryFiled: nothing,
  trackRadio: nothing,
  trackService: nothing,
  trackSettingChanged: nothing,
  setExperimentConsent: nothing,
  hydrateExperiments: nothing,
  primeExperimentControl: nothing,
  applyExperimentStates: nothing,
  forgetExperiments: nothing,
  experimentFields: noFields,
  engagementTick: nothing,
  configFields: noFields,
  confirmConfigSent: nothing,
  forgetConfigSnapshot: nothing,
  // Has to answer, unlike its neighbours: a caller waits for the promise and reads `ok`.
  submitFeedback: async () => ({ ok: false }),
  applyCrashConsent: nothing,
  setCrashAuthHeaders: nothing,
  setCrashContextProvider: nothing,
  captureCrash: nothing,
  noteProcessLoad: nothing,
};

/**
 * Not stale and not updated, so there is no reason to load it again.
 */
const FIXED_LIST: LinkList = { async load() {}, isStale: () => false, update: async () => false };

const FIXED_LINK_LISTS: LinkListsFeature = {
  defaultSocialLinks: [],
  // Adds the links that this list has beyond the other two, as a fresh object at each call.
  socialLinks: () => ({ ...FIXED_LIST, links: [] }),
  stationLookups: () => FIXED_LIST,
  forumLinks: () => FIXED_LIST,
};

const NO_METER: EngineFeatures['meter'] = {
  meterRx() {},
  meterTx() {},
  meterMessageReceived() {},
  meterMessageSent() {},
  meterGap() {},
  meterBeaconPosition() {},
  meterRfGeometry() {},
  meterTick() {},
  meterGated() {},
  meterDigipeat() {},
  persistMeter() {},
};

const NOT_LISTENING: AudioListening = {
  sstvListening: () => false,
  cwListening: () => false,
  sstvSending: () => false,
  cwSending: () => false,
  giveWayToEmergency: nothing,
};

const NO_UPDATES: UpdatesFeature = {
  // Two arrows, because the call itself has to return a function.
  pulseDesktopBundle: () => () => {},
  applyAutoRestartSwitch() {},
  startUpdaters() {},
  checkForUpdatesNow() {},
};

/** For an engine that runs alone: nothing here reaches outside, and nothing sends. */
export const NO_FEATURES: EngineFeatures = {
  location: fixedLocation(),
  beacons: noBeacons,
  gateways: { igate: null, digipeater: null, kissServer: null },
  // Built from the engine's own dependencies, so packet sessions can be tested with everything
  // else switched off.
  packetTerminal: (deps) => new PacketTerminalRuntime(deps),
  radioFiles: null,
  listening: NOT_LISTENING,
  cloud: null,
  nets: NO_NETS,
  iss: { orbit: new Published({ tle: null }), ensureIssTle() {} },
  mobileAlerts: null,
  linkLists: FIXED_LINK_LISTS,
  meter: NO_METER,
  updates: NO_UPDATES,
  reports: NO_REPORTS,
};
