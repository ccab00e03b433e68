import type { CachedFix, GeoPoint, OwnPosition } from '../../engine/features/location';
import { Published } from '../../seam/service';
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

/** What a browser guesses from the computer's network may be a country away. */
const GUESS_METRES = 1000;

/** Knows the station's place at once, before any receiver has answered. */
export class FixCache {
  readonly place = new Published<StationPlace>({ position: null, measured: null, home: null });
  private readonly deps: FixCacheDeps;
  private granted: boolean | null = null;
  private warming: Promise<void> | null = null;
  private isGuessed = false;

  constructor(deps: FixCacheDeps) {
    this.deps = deps;
  }

  noteFix(fix: CachedFix, accuracy: number | null = null): void {
    const isGuess = this.isGuess(accuracy);
    if (isGuess && this.place.get().home) return;
    if (!isOutdated(fix, this.cachedMeasuredFix(), this.deps.now())) {
      this.isGuessed = isGuess;
      this.place.update((place) => ({ ...place, measured: fix }));
    }
  }

  /** Where the station is and how it moves. */
  notePosition(position: OwnPosition): void {
    const { latitude, longitude, timestamp, accuracy } = position;
    if (this.isGuess(accuracy) && this.place.get().home) return;
    this.place.update((place) => ({ ...place, position }));
    this.noteFix({ latitude, longitude, timestamp, fresh: true }, accuracy);
  }

  cachedMeasuredFix(): CachedFix | null {
    return this.place.get().measured;
  }

  cachedFix(): CachedFix | null {
    const { measured, home } = this.place.get();
    return measured ?? (home && { ...home, timestamp: this.deps.now(), fresh: false });
  }

  setFixedHome(home: GeoPoint | null): void {
    const known = home && this.isGuessed ? { position: null, measured: null } : {};
    this.place.update((place) => ({ ...place, ...known, home }));
  }

  private isGuess(accuracy: number | null): boolean {
    return this.deps.standsStill === true && accuracy !== null && accuracy > GUESS_METRES;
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
    if (known) this.noteFix({ ...pointOf(known), fresh: false }, known.coords.accuracy);
    const found = await locator.getCurrentPositionAsync({ accuracy: 'balanced' });
    this.noteFix({ ...pointOf(found), fresh: true }, found.coords.accuracy);
  }
}

/** After the clock was set back, everything is older than what came before, and still newer. */
export function isOutdated(next: { timestamp: number }, latest: { timestamp: number } | null, now: number): boolean {
  return latest !== null && next.timestamp < latest.timestamp && latest.timestamp <= now;
}

function pointOf({ coords, timestamp }: Awaited<ReturnType<Locator['getCurrentPositionAsync']>>) {
  return { latitude: coords.latitude, longitude: coords.longitude, timestamp };
}
