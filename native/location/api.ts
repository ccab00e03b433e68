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
  getLastKnownPosition(): Promise<LocationFix | null>;
  getCurrentPosition(options: LocationOptions): Promise<LocationFix>;
  watchPosition(options: LocationOptions, onFix: (fix: LocationFix) => void): Promise<LocationWatch>;
  watchHeading(onHeading: (heading: Heading) => void): Promise<LocationWatch>;
}
