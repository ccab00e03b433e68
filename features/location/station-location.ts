/*
 * Builds one locator, one cache of fixes and one source of the station's movement, and hands them
 * out in three views: to the engine, to the beacons and to each window. Because the views share
 * these objects, a fix that the beacons publish also reaches whoever follows the position
 * elsewhere, and a home set by the engine shows in every window's `place`. Whoever subscribes
 * through any view adds to the same demand, which decides whether the receiver runs.
 */
import type { IosLocationAccess, LocationFeature } from '../../engine/features/location';
import { systemTiming } from '../../foundation/time/timing';
import { appFacts } from '../../native/app-facts';
import { aprsLocation, platformLocation } from '../../native/location';
import { pointer } from '../../native/pointer';
import { Published } from '../../seam/service';
import type { BeaconLocation } from '../beacon/beacon-gps';
import { FixCache } from './fix-cache';
import { type StationGps, stationGps } from './gps/station-gps';
import { iosLocationAccess } from './ios-access';
import { LentBrowsers } from './lent-browsers';
import type { LocationService } from './location-service';
import { Locator, type LocatorSources } from './locator';
import { OwnPositionSource } from './own-position';

interface StationLocationSources extends Omit<LocatorSources, 'platform' | 'receiver'> {
  /** Null on a computer, which asks the browsers of its windows. */
  readonly platform: LocatorSources['platform'] | null;
  /** A computer is taken to be where its operator says that it stands, until something measures another place. */
  readonly standsStill?: boolean;
  /** Null where there can't be a receiver besides. */
  readonly gps: Pick<StationGps, 'receiver' | 'run'> | null;
}

/** What the engine, the beacons and the screens each hold of where the station is. */
export interface StationLocation {
  readonly feature: LocationFeature;
  readonly forBeacons: BeaconLocation;
  /** For one window; the signal tells when it has gone. */
  serviceFor(gone: AbortSignal): LocationService;
}

/**
 * `standsStill` follows from a missing platform unless it is given. The order of construction
 * matters: the cache needs the locator, and the position source needs both.
 */
export function createStationLocation({
  platform,
  standsStill = platform === null,
  gps,
  ...sources
}: StationLocationSources): StationLocation {
  const now = () => sources.timing.now();
  // Takes the platform's place where there is none. It is filled through `lendBrowser` as windows
  // offer theirs.
  const browsers = new LentBrowsers();
  // The receiver is passed as a function, so it is looked up when the locator asks and not fixed
  // at construction.
  const locator = new Locator({ ...sources, platform: platform ?? browsers, receiver: () => gps?.receiver ?? null });
  const cache = new FixCache({ locator, now, standsStill });
  const own = new OwnPositionSource({ locator, cache, timing: sources.timing });
  // These fixes go into the cache whether or not anybody follows the position; no subscriber is
  // told from here.
  gps?.receiver.onFix(({ coords: { latitude, longitude }, timestamp }) => {
    cache.noteFix({ latitude, longitude, timestamp, fresh: true });
  });
  // Mirrors the source kept by `own` in the kind of published value that the service hands to
  // windows. It begins as null, since nobody has subscribed yet.
  const source = new Published(own.positionSource());
  own.onPositionSourceChange(() => source.set(own.positionSource()));
  return {
    feature: {
      startDesktopGps: (stopped) => gps?.run(stopped),
      warmLocation: () => cache.warmLocation(),
      iosAccess: () => iosAccess(locator),
      cachedFix: () => cache.cachedFix(),
      latestPosition: () => own.latestPosition(),
      positionSource: () => own.positionSource(),
      setFixedHome: (home) => cache.setFixedHome(home),
      subscribePosition: (listener) => own.subscribePosition(listener),
    },
    forBeacons: {
      locator,
      // While this is true, `own` closes its own watch and lives on the fixes that come through
      // `publishBeaconFix`.
      setBeaconFixSource: (feeds) => own.setBeaconFixSource(feeds),
      publishBeaconFix: (fix) => own.publishBeaconFix(fix),
      // Null for a station that may move, even if a home is set.
      standsAt: () => (standsStill ? cache.place.get().home : null),
    },
    serviceFor: (gone) => ({
      place: cache.place,
      source,
      async follow() {
        // The listener is empty because the subscription serves as demand: it keeps positions
        // coming, and the window reads them from `place`.
        const end = own.subscribePosition(() => {});
        // A window that goes away without ending its subscription would otherwise keep the
        // receiver running.
        gone.addEventListener('abort', end, { once: true });
        return async () => {
          // Removed so that a window which follows many times doesn't gather listeners on its
          // signal. Should both ways of ending happen, the second call of `end` does nothing.
          gone.removeEventListener('abort', end);
          end();
        };
      },
      permission: () => locator.getForegroundPermissionsAsync(),
      async askForPermission() {
        const permission = await locator.requestForegroundPermissionsAsync();
        // Tells the cache at once of a permission given here; a refusal is merely returned to the
        // window.
        if (permission.granted) cache.noteGranted();
        return permission;
      },
      isSwitchedOn: () => locator.hasServicesEnabledAsync(),
      warm: () => cache.warmLocation(),
      locate: () => locator.getCurrentPositionAsync({ accuracy: 'high' }),
      lendBrowser: async (browser, inFront) => browsers.lend(browser, inFront, gone),
    }),
  };
}

/**
 * Null on other platforms, without asking for any permission there. On iOS the foreground and
 * background grants are combined into one answer.
 */
async function iosAccess(locator: Locator): Promise<IosLocationAccess | null> {
  if (appFacts.platform !== 'ios') return null;
  const inForeground = await locator.getForegroundPermissionsAsync();
  const inBackground = await locator.getBackgroundPermissionsAsync();
  return iosLocationAccess(inForeground.granted, inBackground.granted);
}

/** One per runtime: what is known of the place outlives a station that is started again. */
export const stationLocation = createStationLocation({
  timing: systemTiming,
  platform: platformLocation,
  standsStill: platformLocation === null || pointer.mouseFirst(),
  aprsLocation,
  gps: stationGps,
});
