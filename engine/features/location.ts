import type { LatLon } from '../../foundation/great-circle';

export type { LocationFix } from '../../native/location/api';

export interface OwnPosition extends LatLon {
  readonly timestamp: number;
  readonly accuracy: number | null;
  readonly course: number | null;
  readonly speedKnots: number | null;
}

export interface CachedFix extends LatLon {
  readonly timestamp: number;
  /** False for the fixed home position, which stands in when no receiver has said anything. */
  readonly fresh: boolean;
  /** In metres, where the receiver told it. */
  readonly accuracy?: number | null;
}

/** How far an iPhone lets the app know where it is. */
export type IosLocationAccess = 'always' | 'while-using' | 'not-allowed';

/** Where the station is. */
export interface LocationFeature {
  /** Listens to the GPS receiver of a desktop host or a browser until the station has stopped. */
  startDesktopGps(stopped: AbortSignal): void;
  /** Checks the permission and asks for one current position; a second call joins the first. */
  warmLocation(): Promise<void>;
  /** Null on every other system. */
  iosAccess(): Promise<IosLocationAccess | null>;
  cachedFix(): CachedFix | null;
  latestPosition(): OwnPosition | null;
  /** Who feeds the own position. */
  positionSource(): 'gps' | 'beacon' | null;
  setFixedHome(home: LatLon | null): void;
  /** Tells the newest position at once and every new one. Answers how to end that. */
  subscribePosition(listener: (position: OwnPosition) => void): () => void;
}
