import { MINUTE_MS } from '../../foundation/time/durations';
import type { Station } from '../../storage';

/** The opacity of each station that is paler than the others, because it has been quiet. */
export type StationFades = ReadonlyMap<string, number>;

export const NO_FADES: StationFades = new Map();

/** The share of the window in which a station stays as it is. */
const FADE_FULL_FRACTION = 1 / 6;
const FADE_FLOOR = 0.35;
/** While the map has no limit of age. */
const OPEN_WINDOW_MIN = 180;

/** In steps of a tenth, so that a station is drawn anew a few times in its window and not every minute. */
export function fadeOpacity(ageMs: number, windowMs: number): number {
  // Stations that were never heard, or will be in the future, have no age to speak of.
  if (!(windowMs > 0 && ageMs > 0)) return 1;
  const full = windowMs * FADE_FULL_FRACTION;
  if (ageMs <= full) return 1;
  const faded = (ageMs - full) / (windowMs - full);
  if (faded >= 1) return FADE_FLOOR;
  return Math.max(Math.round((1 - (1 - FADE_FLOOR) * faded) / 0.1) / 10, FADE_FLOOR);
}

export function stationFades(stations: readonly Station[], now: number, windowMin: number | null): StationFades {
  const windowMs = (windowMin ?? OPEN_WINDOW_MIN) * MINUTE_MS;
  const fades = new Map<string, number>();
  for (const { callsign, lastHeardAt, pinned, micEStatus } of stations) {
    if (pinned || micEStatus === 'Emergency') continue;
    const opacity = fadeOpacity(now - lastHeardAt, windowMs);
    if (opacity < 1) fades.set(callsign, opacity);
  }
  return fades.size === 0 ? NO_FADES : fades;
}

export function sameFades(a: StationFades, b: StationFades): boolean {
  return a === b || (a.size === b.size && [...a].every(([callsign, opacity]) => b.get(callsign) === opacity));
}
