import type { ModuleEvents } from '../link-modules/api';

/** One position fix, whichever receiver it came from. */
export interface LocationFix {
  readonly coords: {
    readonly latitude: number;
    readonly longitude: number;
    /** Metres, like the accuracies. */
    readonly altitude: number | null;
    readonly accuracy: number | null;
    readonly altitudeAccuracy: number | null;
    /** Degrees from true north. */
    readonly heading: number | null;
    /** Metres per second. */
    readonly speed: number | null;
  };
  readonly timestamp: number;
  /** By how many metres the place may jump while nothing moves. Only GPS receivers of a computer tell it. */
  readonly jumpMetres?: number;
}

/** In rising order. */
export const ACCURACIES = ['lowest', 'low', 'balanced', 'high', 'highest', 'bestForNavigation'] as const;
export type Accuracy = (typeof ACCURACIES)[number];

export interface LocationOptions {
  /** "balanced" unless given. */
  readonly accuracy?: Accuracy;
  /** Milliseconds between the fixes of a watch. */
  readonly timeInterval?: number;
  /** Metres of movement between them. */
  readonly distanceInterval?: number;
  /** Whether the system may ask the user to switch on what a good fix needs; true unless given. */
  readonly mayShowUserSettingsDialog?: boolean;
}

interface ProviderStatus {
  readonly locationServicesEnabled: boolean;
  /** Whether mobile masts and wireless networks help; absent where the system doesn't tell. */
  readonly networkAvailable?: boolean;
}

export interface LocationPermission {
  readonly status: 'granted' | 'undetermined' | 'denied';
  readonly granted: boolean;
  readonly canAskAgain: boolean;
  readonly expires: 'never' | number;
}

export interface LocationWatch {
  remove(): void;
}

export interface Heading {
  /** Below 0 where only the magnetic one is known. */
  readonly trueHeading: number;
  readonly magHeading: number;
}

/** The location service of the phone or the browser. */
export interface PlatformLocation {
  getForegroundPermissions(): Promise<LocationPermission>;
  requestForegroundPermissions(): Promise<LocationPermission>;
  getBackgroundPermissions(): Promise<LocationPermission>;
  requestBackgroundPermissions(): Promise<LocationPermission>;
  /** Whether location is switched on for the device. */
  hasServicesEnabled(): Promise<boolean>;
  getProviderStatus(): Promise<ProviderStatus>;
  getLastKnownPosition(): Promise<LocationFix | null>;
  getCurrentPosition(options: LocationOptions): Promise<LocationFix>;
  watchPosition(options: LocationOptions, onFix: (fix: LocationFix) => void): Promise<LocationWatch>;
  watchHeading(onHeading: (heading: Heading) => void): Promise<LocationWatch>;
}

/** The app's own access to the location of an Android phone that lacks Google Play services. */
export interface AprsLocationModule extends ModuleEvents<{ readonly onLocation: WatchedFix }> {
  isPlayServicesAvailable(): boolean;
  getLastKnownPosition(): Promise<LocationFix | null>;
  getCurrentPosition(highAccuracy: boolean): Promise<LocationFix>;
  watchPosition(watchId: number, highAccuracy: boolean, intervalMs: number, minDistanceM: number): Promise<void>;
  clearWatch(watchId: number): Promise<void>;
}

export interface WatchedFix {
  readonly watchId: number;
  readonly fix: LocationFix;
}
