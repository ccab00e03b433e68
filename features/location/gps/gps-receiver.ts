import type { LocationFix } from '../../../native/location/api';

/** A GPS receiver of the computer, as whoever asks for a position sees it. */
export interface GpsReceiver {
  /** Whether the user has chosen a port for it. */
  readonly isConfigured: boolean;
  /** Of any age. */
  latestFix(): LocationFix | null;
  /** Null once the newest fix no longer says where the receiver is now. */
  freshFix(): LocationFix | null;
  onFix(listener: (fix: LocationFix) => void): () => void;
}
