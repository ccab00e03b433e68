import { isYoungerThan } from '../../foundation/time/stored-time';
import type { Snapshot } from '../../seam/service';
import type { IssTle } from './orbit';

/** The orbit of the space station, as far as this station knows it. */
export interface IssTleState {
  readonly tle: IssTle | null;
  readonly fetchedAt: number | null;
  readonly refreshing: boolean;
  /** What went wrong the last time. The elements from before stay in use. */
  readonly error: string | null;
}

export const NO_TLE: IssTleState = { tle: null, fetchedAt: null, refreshing: false, error: null };

/** What screens ask about the space station. */
export interface IssService {
  readonly orbit: Snapshot<IssTleState>;
  /** Has the station look after its orbit elements: somebody is going to need them. */
  ensure(): Promise<void>;
  /** Fetches newer ones now, unless those that it has are hardly an hour old. */
  refresh(): Promise<void>;
}

const ISS_TLE_MANUAL_COOLDOWN_MS = 3_600_000;

/** Until when newer elements can't be fetched; null when they can. */
export function issTleCooldownUntil(fetchedAt: number | null, now: number): number | null {
  return fetchedAt !== null && isYoungerThan(ISS_TLE_MANUAL_COOLDOWN_MS, fetchedAt, now)
    ? fetchedAt + ISS_TLE_MANUAL_COOLDOWN_MS
    : null;
}
