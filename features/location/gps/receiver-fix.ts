import type { LocationFix } from '../../../native/location/api';

/** A position as a GPS receiver gives it. */
export interface ReceiverFix {
  readonly latitude: number;
  readonly longitude: number;
  /** Metres above the sea. */
  readonly altitude: number | null;
  readonly speedMps: number | null;
  /** Degrees from true north, below 360. */
  readonly course: number | null;
  /** By the satellites' clock, in milliseconds since the epoch. */
  readonly utcMs: number | null;
  /** How it was found, from 1 for satellites alone to 5; null where the receiver doesn't say. */
  readonly quality: number | null;
  readonly satellites: number | null;
  /** How much worse the satellites' places in the sky make a position. */
  readonly hdop: number | null;
  readonly fixMode: '2d' | '3d' | null;
  /** Metres, like the one of the altitude. */
  readonly accuracyM: number | null;
  /** The receiver's own estimate. Else it is worked out from the satellites' places. */
  readonly accuracyMeasured: boolean;
  readonly altitudeAccuracyM: number | null;
}

/** By how many metres the distance to a satellite is off, as a rule. Times a dilution of precision, an error in metres. */
export const RANGE_ERROR_M = 5;
/** The same between houses, whose echoes change with the satellites that are heard. */
const WORST_RANGE_ERROR_M = 20;
/** Of receivers that don't say it. */
const USUAL_HDOP = 2;

/** The fix as all other sources of positions give theirs. Its time is that of this computer, like everything else's. */
export function gpsLocationObject(fix: ReceiverFix, receivedAt: number): LocationFix {
  return {
    coords: {
      latitude: fix.latitude,
      longitude: fix.longitude,
      altitude: fix.altitude,
      accuracy: fix.accuracyM,
      altitudeAccuracy: fix.altitudeAccuracyM,
      heading: fix.course,
      speed: fix.speedMps,
    },
    timestamp: receivedAt,
    jumpMetres: Math.max(fix.accuracyM ?? 0, (fix.hdop || USUAL_HDOP) * WORST_RANGE_ERROR_M),
  };
}
