import type { CachedFix, OwnPosition } from '../../engine/features/location';
import type { LatLon } from '../../foundation/great-circle';
import { HOUR_MS } from '../../foundation/time/durations';
import { Published } from '../../seam/service';
import { isGuess } from './guessed-fix';
import type { StationPlace } from './location-service';
import type { Locator } from './locator';

interface FixCacheDeps {
  readonly locator: Pick<
    Locator,
    'getForegroundPermissionsAsync' | 'getLastKnownPositionAsync' | 'getCurrentPositionAsync'
  >;
  readonly now: () => number;
  /** A computer: where its operator says that it stands, it does. */
  readonly standsStill?: boolean;
}

/** Knows the station's place at once, before any receiver has answered. */
export class FixCache {
  readonly place = new Published<StationPlace>({ position: null, measured: null, home: null });
  private readonly deps: FixCacheDeps;
  private granted: boolean | null = null;
  private warming: Promise<void> | null = null;

  constructor(deps: FixCacheDeps) {
    this.deps = deps;
  }

  noteFix(fix: CachedFix): void {
    if (this.isBeaten(fix)) return;
    if (!isOutdated(fix, this.cachedMeasuredFix(), this.deps.now())) {
      this.place.update((place) => ({ ...place, measured: fix }));
    }
  }

  /** Where the station is and how it moves. Answers false for a guess while better is known. */
  notePosition(position: OwnPosition): boolean {
    const { latitude, longitude, timestamp, accuracy } = position;
    if (this.isBeaten(position)) return false;
    this.place.update((place) => ({ ...place, position }));
    this.noteFix({ latitude, longitude, timestamp, fresh: true, accuracy });
    return true;
  }

  cachedMeasuredFix(): CachedFix | null {
    return this.place.get().measured;
  }

  cachedFix(): CachedFix | null {
    const { measured, home } = this.place.get();
    return measured ?? (home && { ...home, timestamp: this.deps.now(), fresh: false });
  }

  setFixedHome(home: LatLon | null): void {
    this.place.update((place) => {
      const isGuessed = home && place.measured && this.isComputersGuess(place.measured);
      return { ...place, ...(isGuessed && { position: null, measured: null }), home };
    });
  }

  /** A browser guesses on while the GPS receiver of a laptop is in a garage, and may take it for a city away. */
  private isBeaten(fix: Pick<CachedFix, 'timestamp' | 'accuracy'>): boolean {
    const { home, measured } = this.place.get();
    const isMeasured = measured !== null && !isGuess(measured.accuracy);
    const isKnown = home !== null || (isMeasured && Math.abs(fix.timestamp - measured.timestamp) < HOUR_MS);
    return isKnown && this.isComputersGuess(fix);
  }

  private isComputersGuess({ accuracy }: Pick<CachedFix, 'accuracy'>): boolean {
    return this.deps.standsStill === true && isGuess(accuracy);
  }

  /** Null before anybody has looked. */
  locationGranted(): boolean | null {
    return this.granted;
  }

  noteGranted(): void {
    this.granted = true;
  }

  warmLocation(): Promise<void> {
    this.warming ??= this.warm()
      // A station that nobody can place goes on without.
      .catch(() => undefined)
      .finally(() => {
        this.warming = null;
      });
    return this.warming;
  }

  private async warm(): Promise<void> {
    const { locator } = this.deps;
    const { granted } = await locator.getForegroundPermissionsAsync();
    this.granted = granted;
    if (!granted) return;
    const known = await locator.getLastKnownPositionAsync();
    if (known) this.noteFix({ ...pointOf(known), fresh: false });
    const found = await locator.getCurrentPositionAsync({ accuracy: 'balanced' });
    this.noteFix({ ...pointOf(found), fresh: true });
  }
}

/** After the clock was set back, everything is older than what came before, and still newer. */
export function isOutdated(next: { timestamp: number }, latest: { timestamp: number } | null, now: number): boolean {
  return latest !== null && next.timestamp < latest.timestamp && latest.timestamp <= now;
}

function pointOf({ coords, timestamp }: Awaited<ReturnType<Locator['getCurrentPositionAsync']>>) {
  const { latitude, longitude, accuracy } = coords;
  return { latitude, longitude, accuracy, timestamp };
}
