import { createStationLocation, type StationLocation } from '../features/location/station-location';
import type { LocationFix, LocationPermission, PlatformLocation } from '../native/location/api';
import type { DrivenTime } from './driven-time';

const GRANTED: LocationPermission = { status: 'granted', granted: true, canAskAgain: true, expires: 'never' };
const DENIED: LocationPermission = { ...GRANTED, status: 'denied', granted: false };

/** A phone that is carried about: it tells whoever watches where a test takes it. */
export class FakeLocation implements PlatformLocation {
  granted = true;
  /** What the next one to ask for a fresh position gets; nobody gets one while it is null. */
  next: LocationFix | null = null;
  private readonly watchers = new Set<(fix: LocationFix) => void>();

  get watches(): number {
    return this.watchers.size;
  }

  moveTo(fix: LocationFix): void {
    for (const tell of [...this.watchers]) tell(fix);
  }

  getForegroundPermissions = async () => (this.granted ? GRANTED : DENIED);
  requestForegroundPermissions = this.getForegroundPermissions;
  getBackgroundPermissions = this.getForegroundPermissions;
  requestBackgroundPermissions = this.getForegroundPermissions;
  hasServicesEnabled = async () => true;
  getProviderStatus = async () => ({ locationServicesEnabled: true });
  getLastKnownPosition = async () => null;

  async getCurrentPosition(): Promise<LocationFix> {
    return this.next ?? new Promise(() => {});
  }

  async watchPosition(_options: unknown, onFix: (fix: LocationFix) => void) {
    this.watchers.add(onFix);
    return { remove: () => void this.watchers.delete(onFix) };
  }

  async watchHeading() {
    return { remove() {} };
  }
}

/** Everything a station knows of its location, by this phone or browser; without one, as a desktop host. */
export function locationIn(
  time: DrivenTime,
  platform: PlatformLocation | null = null,
  standsStill = platform === null,
): StationLocation {
  return createStationLocation({ timing: time, platform, standsStill, aprsLocation: null, gps: null });
}

export function fixAt(
  timestamp: number,
  latitude: number,
  longitude: number,
  coords: Partial<LocationFix['coords']> = {},
): LocationFix {
  const unknown = { altitude: null, accuracy: 5, altitudeAccuracy: null, heading: null, speed: null };
  return { timestamp, coords: { latitude, longitude, ...unknown, ...coords } };
}
