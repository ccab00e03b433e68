import { detached } from '../../foundation/detached';
import { trackEvent } from '../../foundation/reports/analytics';
import { uptime } from '../../foundation/time/uptime';
import { mapTileCache } from '../../native/map-view';
import type { MapTileCache } from '../../native/map-view/api';
import { basemapSource } from './basemap-source';

/**
 * The phones' map view keeps what it has read of a map file, and now and then keeps a piece that is damaged. It then fails
 * at it again and again, which only its log tells.
 */

export interface WatchdogState {
  readonly strikes: number;
  /** By the uptime, like the next. */
  readonly firstStrikeAt: number;
  readonly lastHealAt: number;
  readonly heals: number;
}

type Heal = 'invalidate' | 'clear';

const DIRECTORY_ERROR = /Error parsing PMTiles directory/;
const STRIKES_TO_HEAL = 3;
const STRIKE_WINDOW_MS = 60_000;
const HEAL_COOLDOWN_MS = 600_000;
const NEVER = Number.NEGATIVE_INFINITY;
export const INITIAL_WATCHDOG: WatchdogState = { strikes: 0, firstStrikeAt: NEVER, lastHealAt: NEVER, heals: 0 };

let state = INITIAL_WATCHDOG;
let isRunning = false;

/** Answers how to stop it. */
export function startBasemapWatchdog(cache: MapTileCache | null = mapTileCache()): () => void {
  if (!cache || isRunning) return () => {};
  isRunning = true;
  const stop = cache.followLog(({ level, message }) => {
    if (level !== 'error' || !isDirectoryError(message)) return;
    const next = strike(state, uptime());
    state = next.state;
    if (next.heal) detached('basemap.heal', heal(cache, next.heal));
  });
  return () => {
    isRunning = false;
    stop();
  };
}

export function isDirectoryError(message: string): boolean {
  return DIRECTORY_ERROR.test(message);
}

/** The first heal has the cache checked, every later one throws it away. */
export function strike(
  state: WatchdogState,
  now: number,
): { readonly state: WatchdogState; readonly heal: Heal | null } {
  const isInWindow = now - state.firstStrikeAt <= STRIKE_WINDOW_MS;
  const strikes = isInWindow ? state.strikes + 1 : 1;
  const firstStrikeAt = isInWindow ? state.firstStrikeAt : now;
  if (strikes < STRIKES_TO_HEAL || now - state.lastHealAt < HEAL_COOLDOWN_MS) {
    return { state: { ...state, strikes, firstStrikeAt }, heal: null };
  }
  const heals = state.heals + 1;
  return {
    state: { strikes: 0, firstStrikeAt: NEVER, lastHealAt: now, heals },
    heal: heals === 1 ? 'invalidate' : 'clear',
  };
}

async function heal(cache: MapTileCache, kind: Heal): Promise<void> {
  // A cache that can't be healed now strikes again.
  await cache[kind]().catch(() => undefined);
  trackEvent('map', 'heal', kind);
  basemapSource.reloadBasemap();
}
