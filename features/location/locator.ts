/*
 * Picks a source for each question about position or permission and passes the answer on. A
 * receiver is looked up anew at each call, since it may come and go, while the choice between the
 * Android module and the platform is made once. A single position is a race between receiver and
 * platform; a watch keeps the sources it started with until it is removed. Fixes from the module
 * are cut down to the known fields first.
 */
import type { Timing } from '../../foundation/time/timing';
import {
  ACCURACIES,
  type Accuracy,
  type AprsLocationModule,
  type LocationFix,
  type LocationOptions,
  type LocationPermission,
  type LocationWatch,
  type PlatformLocation,
} from '../../native/location/api';
import type { GpsReceiver } from './gps/gps-receiver';

export interface LocatorSources {
  readonly timing: Timing;
  readonly platform: PlatformLocation;
  /** For Android phones without Google Play services. */
  readonly aprsLocation: AprsLocationModule | null;
  /** Null while none is started. */
  readonly receiver: () => GpsReceiver | null;
}

/**
 * How long a single question waits for the receiver. A failure of the platform is also reported
 * only after this time.
 */
const RECEIVER_WAIT_MS = 30_000;

/**
 * The answer while a receiver is configured, whatever the platform would say about its own
 * location.
 */
const BY_RECEIVER: LocationPermission = { status: 'granted', granted: true, canAskAgain: true, expires: 'never' };

/** The one place that is asked where the device is: a GPS receiver first, then the phone, the browser or its windows. */
export class Locator {
  private readonly sources: LocatorSources;
  /**
   * Null until first needed, then kept for the life of the locator.
   */
  private provider: 'android' | 'play-services' | null = null;
  /**
   * The id given last. It only counts up, so a late fix for a removed watch can't match a newer
   * one.
   */
  private watches = 0;

  constructor(sources: LocatorSources) {
    this.sources = sources;
  }

  locationProvider(): 'android' | 'play-services' {
    // Only a clear "false" chooses the module. Without a module the chain gives undefined, which
    // means "play-services".
    this.provider ??= this.sources.aprsLocation?.isPlayServicesAvailable() === false ? 'android' : 'play-services';
    return this.provider;
  }

  async getForegroundPermissionsAsync(): Promise<LocationPermission> {
    return this.configuredReceiver() ? BY_RECEIVER : this.sources.platform.getForegroundPermissions();
  }

  async requestForegroundPermissionsAsync(): Promise<LocationPermission> {
    return this.configuredReceiver() ? BY_RECEIVER : this.sources.platform.requestForegroundPermissions();
  }

  async getBackgroundPermissionsAsync(): Promise<LocationPermission> {
    return this.sources.platform.getBackgroundPermissions();
  }

  async requestBackgroundPermissionsAsync(): Promise<LocationPermission> {
    return this.sources.platform.requestBackgroundPermissions();
  }

  async hasServicesEnabledAsync(): Promise<boolean> {
    return this.configuredReceiver() !== null || this.sources.platform.hasServicesEnabled();
  }

  async getLastKnownPositionAsync(): Promise<LocationFix | null> {
    const { platform } = this.sources;
    const received = this.configuredReceiver()?.latestFix();
    if (received) return received;
    const module = this.androidModule();
    if (!module) return platform.getLastKnownPosition();
    const fix = await module.getLastKnownPosition();
    return fix && copied(fix);
  }

  async getCurrentPositionAsync(options: LocationOptions = {}): Promise<LocationFix> {
    const receiver = this.configuredReceiver();
    if (receiver) return this.firstOf(receiver, options);
    const module = this.androidModule();
    if (module) return copied(await module.getCurrentPosition(isHighAccuracy(options.accuracy)));
    return this.sources.platform.getCurrentPosition(await this.playServicesOptions(options));
  }

  async watchPositionAsync(options: LocationOptions, onFix: (fix: LocationFix) => void): Promise<LocationWatch> {
    // Any started receiver counts here, configured or not, unlike for a single position: a watch
    // lasts, and the receiver may get its fixes later.
    const receiver = this.sources.receiver();
    if (receiver) return this.watchWithReceiver(receiver, options, onFix);
    const module = this.androidModule();
    if (module) return this.watchModule(module, options, onFix);
    return this.sources.platform.watchPosition(await this.playServicesOptions(options), onFix);
  }

  private configuredReceiver(): GpsReceiver | null {
    const receiver = this.sources.receiver();
    return receiver?.isConfigured ? receiver : null;
  }

  private androidModule(): AprsLocationModule | null {
    return this.locationProvider() === 'android' ? this.sources.aprsLocation : null;
  }

  /** Asked of the platform itself: with a receiver set up, the locator's own answer is always yes. */
  private async platformIsAllowed(): Promise<boolean> {
    // A platform that fails to answer counts as one that doesn't allow it.
    const permission = await this.sources.platform.getForegroundPermissions().catch(() => null);
    return permission?.granted === true;
  }

  private async firstOf(receiver: GpsReceiver, options: LocationOptions): Promise<LocationFix> {
    const fresh = receiver.freshFix();
    if (fresh) return fresh;
    const { timing, platform } = this.sources;
    return new Promise((resolve, reject) => {
      let failure: unknown = new Error('The GPS receiver has no fix, and there is no other position.');
      // Ends the wait for whichever source is first; a later call changes nothing, as a promise
      // settles once. It uses `endFixes` and `timer`, so the receiver mustn't call it before
      // `onFix` has returned.
      const settle = (fix: LocationFix) => {
        endFixes();
        timing.clearTimeout(timer);
        resolve(fix);
      };
      const endFixes = receiver.onFix(settle);
      const timer = timing.setTimeout(() => {
        endFixes();
        reject(failure);
      }, RECEIVER_WAIT_MS);
      const askPlatform = async () => {
        // Without permission this does nothing, and the receiver has the rest of the 30 seconds to
        // itself.
        if (await this.platformIsAllowed()) settle(await platform.getCurrentPosition(options));
      };
      askPlatform().catch((error: unknown) => {
        // Kept rather than rejected at once, because the receiver may still deliver. If it
        // doesn't, the caller gets this error instead of the general one.
        failure = error;
      });
    });
  }

  /** The platform's fixes pass only while the receiver has none, so that two sources never take turns. */
  private async watchWithReceiver(
    receiver: GpsReceiver,
    options: LocationOptions,
    onFix: (fix: LocationFix) => void,
  ): Promise<LocationWatch> {
    const { platform } = this.sources;
    // Infinitely long ago, so the first fix passes whatever the interval.
    let passedAt = Number.NEGATIVE_INFINITY;
    const endFixes = receiver.onFix((fix) => {
      // The distance counts in both directions: after the clock was set back, a plain difference
      // would be negative and hold back fixes until the old time was reached again.
      if (Math.abs(fix.timestamp - passedAt) < (options.timeInterval ?? 0)) return;
      passedAt = fix.timestamp;
      onFix(fix);
    });
    // `onFix` runs only where `freshFix()` gives null; the value of the expression isn't used.
    const openPlatform = () => platform.watchPosition(options, (fix) => receiver.freshFix() ?? onFix(fix));

    let platformWatch: LocationWatch | null = null;
    // Without a configured receiver the platform is the main source, so its failure fails the
    // watch, and the listener has to be taken off first. Otherwise it merely fills in, and the
    // watch goes on without it.
    if (!receiver.isConfigured) {
      platformWatch = await openPlatform().catch((error: unknown) => {
        endFixes();
        throw error;
      });
    } else if (await this.platformIsAllowed()) {
      platformWatch = await openPlatform().catch(() => null);
    }
    return {
      remove() {
        endFixes();
        platformWatch?.remove();
      },
    };
  }

  private async watchModule(
    module: AprsLocationModule,
    options: LocationOptions,
    onFix: (fix: LocationFix) => void,
  ): Promise<LocationWatch> {
    // Taken before anything is awaited, so that two watches started together get different ids.
    const id = ++this.watches;
    const { highAccuracy, intervalMs, minDistanceM } = androidWatchOptions(options);
    // Listens before the watch starts, so that no early fix is lost.
    const fixes = module.addListener('onLocation', ({ watchId, fix }) => {
      if (watchId === id) onFix(copied(fix));
    });
    try {
      await module.watchPosition(id, highAccuracy, intervalMs, minDistanceM);
    } catch (error) {
      fixes.remove();
      throw error;
    }
    return {
      remove() {
        // First the listener, so that nothing more is passed on even if clearing the watch fails.
        fixes.remove();
        module.clearWatch(id).catch(() => undefined);
      },
    };
  }

  /** Without masts and wireless networks only the GPS itself finds a position, and less than "high" leaves it off. */
  private async playServicesOptions(options: LocationOptions): Promise<LocationOptions> {
    const status = await this.sources.platform.getProviderStatus().catch(() => null);
    if (!status?.locationServicesEnabled) return options;
    // Only a network known to be missing counts; an undefined status leaves the accuracy alone. So
    // "balanced" becomes "high" without a network, while "bestForNavigation" stays, being above it
    // already.
    const needsGps = status.networkAvailable === false && !isHighAccuracy(options.accuracy);
    return { ...options, ...(needsGps && { accuracy: 'high' }), mayShowUserSettingsDialog: false };
  }
}

/**
 * Relies on `ACCURACIES` being ordered from coarse to fine. No accuracy means "balanced", which is
 * below "high".
 */
export function isHighAccuracy(accuracy: Accuracy = 'balanced'): boolean {
  return ACCURACIES.indexOf(accuracy) >= ACCURACIES.indexOf('high');
}

/**
 * Empty options give false, 1000 ms and 0 m.
 */
export function androidWatchOptions({ accuracy, timeInterval, distanceInterval }: LocationOptions) {
  return {
    highAccuracy: isHighAccuracy(accuracy),
    intervalMs: timeInterval ?? 1000,
    minDistanceM: distanceInterval ?? 0,
  };
}

/** A module may say more than belongs into a fix. */
function copied({ coords, timestamp }: LocationFix): LocationFix {
  const { latitude, longitude, altitude, accuracy, altitudeAccuracy, heading, speed } = coords;
  return { coords: { latitude, longitude, altitude, accuracy, altitudeAccuracy, heading, speed }, timestamp };
}
