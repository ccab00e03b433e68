import type { CachedFix, GeoPoint, OwnPosition } from '../../engine/features/location';
import type { LocationFix, LocationPermission } from '../../native/location/api';
import type { Events, Snapshot } from '../../seam/service';

/** Where the station is, as far as it knows. */
export interface StationPlace {
  /** The newest position with course and speed. */
  readonly position: OwnPosition | null;
  /** The newest point that was measured, of any age. */
  readonly measured: CachedFix | null;
  /** Where the station beacon says that the station stands, if it says so. */
  readonly home: GeoPoint | null;
}

/** What screens ask about the position of their station. */
export interface LocationService {
  readonly place: Snapshot<StationPlace>;
  permission(): Promise<LocationPermission>;
  /** Has the system ask the user, unless they have answered. */
  askForPermission(): Promise<LocationPermission>;
  /** False while location is switched off for the whole device. */
  isSwitchedOn(): Promise<boolean>;
  /** One fresh position with high accuracy. Fails where none can be had. */
  locate(): Promise<LocationFix>;
  /** What a window of the desktop host does for its station. */
  readonly browser: BrowserLocation;
}

/** A computer doesn't know where it is; the browser of one of its windows may. */
export interface BrowserLocation {
  /** Whether the station wants to know where it is. */
  readonly wanted: Snapshot<boolean>;
  /** The user has asked for something that needs the position, so the browser may ask them for it. */
  readonly asked: Events<null>;
  give(fix: LocationFix): Promise<void>;
}
