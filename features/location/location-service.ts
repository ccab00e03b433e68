import type { CachedFix, OwnPosition } from '../../engine/features/location';
import type { LatLon } from '../../foundation/great-circle';
import type { LocationFix, LocationOptions, LocationPermission } from '../../native/location/api';
import type { Snapshot } from '../../seam/service';

/** Where the station is, as far as it knows. */
export interface StationPlace {
  /** The newest position with course and speed. */
  readonly position: OwnPosition | null;
  /** The newest point that was measured, of any age. */
  readonly measured: CachedFix | null;
  /** Where the station beacon says that the station stands, if it says so. */
  readonly home: LatLon | null;
}

/** What screens ask about the position of their station. */
export interface LocationService {
  readonly place: Snapshot<StationPlace>;
  /** Who feeds the position while somebody follows it: a receiver of its own, or the beacons, which hold it already. */
  readonly source: Snapshot<'gps' | 'beacon' | null>;
  /** Keeps the position new, until the function that it answers is called or the window has gone. */
  follow(): Promise<() => Promise<void>>;
  permission(): Promise<LocationPermission>;
  /** Has the system ask the user, unless they have answered. */
  askForPermission(): Promise<LocationPermission>;
  /** False while location is switched off for the whole device. */
  isSwitchedOn(): Promise<boolean>;
  /** Finds out where the station is about, if that can be had without asking. `place` then tells. */
  warm(): Promise<void>;
  /** One fresh position with high accuracy. Fails where none can be had. */
  locate(): Promise<LocationFix>;
  /**
   * A computer doesn't know where it is; the browser of one of its windows may. A window of the desktop host lends it to
   * the station until it has gone, and says whenever it comes to the front or leaves it.
   */
  lendBrowser(browser: LentBrowser, inFront: boolean): Promise<void>;
}

/** The location service of a window's browser, as it crosses to the station. */
export interface LentBrowser {
  isAllowed(): Promise<boolean>;
  /** Has the browser ask the user, unless they have answered. */
  ask(): Promise<boolean>;
  locate(options: LocationOptions): Promise<LocationFix>;
  /** Answers how to end it. */
  watch(options: LocationOptions, onFix: (fix: LocationFix) => Promise<void>): Promise<() => Promise<void>>;
}
