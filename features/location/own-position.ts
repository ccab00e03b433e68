import type { OwnPosition } from '../../engine/features/location';
import { bearingDegrees } from '../../foundation/great-circle';
import { Published } from '../../foundation/state/published';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
import type { LocationFix, LocationWatch } from '../../native/location/api';
import { knotsFromMetresPerSecond, speedKnotsBetween, type TimedPoint } from '../beacon/smart-beaconing';
import { type FixCache, isOutdated } from './fix-cache';
import { isGuess } from './guessed-fix';
import type { Locator } from './locator';

interface OwnPositionDeps {
  readonly locator: Pick<
    Locator,
    'watchPositionAsync' | 'getForegroundPermissionsAsync' | 'hasServicesEnabledAsync' | 'getCurrentPositionAsync'
  >;
  readonly cache: FixCache;
  readonly timing: Timing;
}

const ASK_AFTER_MS = 30_000;

type PositionSource = 'gps' | 'beacon' | null;

/**
 * The station's own movement, for all who follow it. The receiver runs only while somebody does, and only once: while
 * the beacons hold it, their fixes serve everybody.
 */
export class OwnPositionSource {
  private readonly deps: OwnPositionDeps;
  private subscribers: readonly Subscriber[] = [];
  private beaconFeeds = false;
  private watch: LocationWatch | null = null;
  private isOpening = false;
  private readonly source = new Published<PositionSource>(null);
  private previous: LocationFix | null = null;
  private silence: TimerHandle | null = null;

  constructor(deps: OwnPositionDeps) {
    this.deps = deps;
  }

  subscribePosition(listener: (position: OwnPosition) => void): () => void {
    const subscriber: Subscriber = { tell: listener };
    this.subscribers = [...this.subscribers, subscriber];
    this.followDemand();
    const known = this.latestPosition() ?? this.cachedPosition();
    if (known) listener(known);
    return () => {
      if (!this.subscribers.includes(subscriber)) return;
      this.subscribers = this.subscribers.filter((other) => other !== subscriber);
      this.followDemand();
    };
  }

  latestPosition(): OwnPosition | null {
    return this.deps.cache.place.get().position;
  }

  positionSource(): PositionSource {
    if (this.subscribers.length === 0) return null;
    return this.beaconFeeds ? 'beacon' : 'gps';
  }

  onPositionSourceChange(listener: () => void): () => void {
    return this.source.subscribe(listener);
  }

  /** The beacon controller holds the receiver, or has given it back. */
  setBeaconFixSource(feeds: boolean): void {
    if (feeds === this.beaconFeeds) return;
    this.beaconFeeds = feeds;
    this.followDemand();
  }

  publishBeaconFix(fix: LocationFix): void {
    // Nobody has moved to where a guess puts them, and back.
    const isComparable = isGuess(this.previous?.coords.accuracy) === isGuess(fix.coords.accuracy);
    const position = ownPosition(fix, isComparable ? this.previous : null);
    this.previous = fix;
    if (isOutdated(position, this.latestPosition(), this.deps.timing.now())) return;
    this.askAfterSilence();
    if (!this.deps.cache.notePosition(position)) return;
    for (const { tell } of this.subscribers) tell(position);
  }

  private cachedPosition(): OwnPosition | null {
    const fix = this.deps.cache.cachedFix();
    if (!fix) return null;
    const { latitude, longitude, timestamp } = fix;
    return { latitude, longitude, timestamp, accuracy: null, course: null, speedKnots: null };
  }

  private followDemand(): void {
    if (this.wantsWatch()) void this.open();
    else this.close();
    this.askAfterSilence();
    this.source.set(this.positionSource());
  }

  private wantsWatch(): boolean {
    return this.subscribers.length > 0 && !this.beaconFeeds;
  }

  private async open(): Promise<void> {
    if (this.watch || this.isOpening) return;
    this.isOpening = true;
    try {
      this.watch = await this.deps.locator.watchPositionAsync(
        { accuracy: 'bestForNavigation', timeInterval: 5000, distanceInterval: 10 },
        (fix) => this.publishBeaconFix(fix),
      );
      if (!this.wantsWatch()) this.close();
    } catch {
      // Location is off or not allowed; the next change of demand tries again.
    } finally {
      this.isOpening = false;
    }
  }

  private close(): void {
    this.watch?.remove();
    this.watch = null;
  }

  /** Phones and browsers tell a position only when it changes, and whoever follows a parked car must know that it is one. */
  private askAfterSilence(): void {
    const { timing } = this.deps;
    timing.clearTimeout(this.silence);
    if (this.subscribers.length === 0) return;
    this.silence = timing.setTimeout(() => {
      this.ask()
        // Nobody may tell, or there is no reception.
        .catch(() => undefined)
        .finally(() => this.askAfterSilence());
    }, ASK_AFTER_MS);
  }

  private async ask(): Promise<void> {
    const { locator } = this.deps;
    const { granted } = await locator.getForegroundPermissionsAsync();
    // While location is off, phones answer every request for a position with a question to the user.
    if (!granted || !(await locator.hasServicesEnabledAsync())) return;
    this.publishBeaconFix(await locator.getCurrentPositionAsync({ accuracy: 'high' }));
  }
}

interface Subscriber {
  readonly tell: (position: OwnPosition) => void;
}

/** Many receivers say nothing of speed and course, so what they moved since the last fix stands in. */
function ownPosition(fix: LocationFix, previous: LocationFix | null): OwnPosition {
  const { latitude, longitude, accuracy, heading, speed } = fix.coords;
  const moved = previous && speedKnotsBetween(timedPoint(previous), timedPoint(fix));
  const course = previous && moved && !((heading ?? 0) > 0) ? bearingDegrees(previous.coords, fix.coords) : heading;
  return {
    latitude,
    longitude,
    timestamp: fix.timestamp,
    accuracy,
    course,
    speedKnots: Math.max(knotsFromMetresPerSecond(Math.max(0, speed ?? 0)), moved ?? 0),
  };
}

export function timedPoint({ coords, timestamp, jumpMetres }: LocationFix): TimedPoint {
  const { latitude, longitude, accuracy, speed } = coords;
  // A receiver that tells its speed is believed, unless its places are too far apart for a jump.
  const error = speed === null ? accuracy : (jumpMetres ?? accuracy);
  return { latitude, longitude, at: timestamp, accuracyMetres: error };
}
