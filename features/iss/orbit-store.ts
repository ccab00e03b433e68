import { isRecord } from '../../foundation/json';
import { t } from '../../foundation/locale/language';
import { loadState, saveState } from '../../foundation/state/state-file';
import { isFiniteNumber } from '../../foundation/state/stored-values';
import { isYoungerThan } from '../../foundation/time/stored-time';
import { timeOfDay } from '../../foundation/time/timing';
import { within } from '../../foundation/within';
import { Published } from '../../seam/service';
import { ISS_TLE_URL, type IssTle, parseTle } from './orbit';
import { type IssService, type IssTleState, issTleCooldownUntil, NO_TLE } from './orbit-service';

const ISS_TLE_REFRESH_MS = 43_200_000;
/** A service that can't be reached is left alone for so long, unless the operator asks. */
const RETRY_MS = 600_000;
const FETCH_TIMEOUT_MS = 15_000;
const STATE_FILE = 'iss-tle.json';

/**
 * Keeps the orbit of the space station. Without a network the last one that was fetched goes on, however old: the passes
 * then only come some seconds or minutes off.
 */
export class IssOrbitStore {
  readonly orbit = new Published<IssTleState>(NO_TLE);
  private readonly url: string;
  private hasRead = false;
  private triedAt = Number.NEGATIVE_INFINITY;

  constructor(url: string) {
    this.url = url;
  }

  /** Fetches newer elements when it is time. */
  ensureIssTle(now = timeOfDay()): void {
    if (!this.hasRead) {
      this.hasRead = true;
      const kept = loadState(STATE_FILE, readKept);
      if (kept) this.orbit.update((state) => ({ ...state, ...kept }));
    }
    const { fetchedAt, refreshing } = this.orbit.get();
    const isDue = !isYoungerThan(ISS_TLE_REFRESH_MS, fetchedAt, now) && !isYoungerThan(RETRY_MS, this.triedAt, now);
    if (isDue && !refreshing) void this.refreshIssTle(now);
  }

  /** Fetches them now, unless they are hardly an hour old. Never fails: the state tells how it went. */
  async refreshIssTle(now = timeOfDay()): Promise<void> {
    const { fetchedAt, refreshing } = this.orbit.get();
    if (refreshing || issTleCooldownUntil(fetchedAt, now) !== null) return;
    this.triedAt = now;
    this.orbit.update((state) => ({ ...state, refreshing: true, error: null }));
    const answer = await fetchTle(this.url);
    if (typeof answer === 'string') {
      this.orbit.update((state) => ({ ...state, refreshing: false, error: answer }));
      return;
    }
    // One that can't be kept serves until the station ends.
    saveState(STATE_FILE, { tle: answer, fetchedAt: now });
    this.orbit.set({ tle: answer, fetchedAt: now, refreshing: false, error: null });
  }
}

/** The elements, or what went wrong in the operator's words. */
function fetchTle(url: string): Promise<IssTle | string> {
  return within(FETCH_TIMEOUT_MS, async (signal) => {
    try {
      const response = await fetch(url, { signal });
      if (!response.ok) return t('engine.fetch.status', { status: response.status });
      return parseTle(await response.text()) ?? t('iss.where.error.notOrbit');
    } catch {
      return t(signal.aborted ? 'iss.where.error.timeout' : 'engine.fetch.unreachable');
    }
  });
}

function readKept(stored: unknown): Pick<IssTleState, 'tle' | 'fetchedAt'> | null {
  if (!isRecord(stored) || !isRecord(stored.tle) || !isFiniteNumber(stored.fetchedAt)) return null;
  const { name = '', line1, line2 } = stored.tle;
  const tle = parseTle([name, line1, line2].join('\n'));
  return tle && { tle, fetchedAt: stored.fetchedAt };
}

export const issOrbit = new IssOrbitStore(ISS_TLE_URL);

export const issService: IssService = {
  orbit: issOrbit.orbit,
  ensure: async () => issOrbit.ensureIssTle(),
  refresh: () => issOrbit.refreshIssTle(),
};
