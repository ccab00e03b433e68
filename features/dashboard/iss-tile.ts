/*
 * Works out which ISS passes a dashboard tile shows and puts them into words. A plan holds the
 * passes of a day together with the elements, place and time they came from, so that it can be
 * kept and tested for staleness instead of searching anew at each look. From a plan, the passes
 * still ahead and high enough are picked, and these go with a state and the current time into the
 * view. Nothing is stored here: the caller keeps the plan and passes in the time.
 */
import { distanceKm, type LatLon } from '../../foundation/great-circle';
import { compassPoint } from '../../foundation/locale/format-measure';
import type { t as translate } from '../../foundation/locale/language';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { IssTle } from '../iss/orbit';
import type { IssPass } from '../iss/passes/iss-pass';
import { currentIssPasses, ISS_LIST_FLOOR_MIN, passesAhead } from '../iss/passes/pass-search';
import { passMinutes } from '../iss/passes/pass-texts';
import type { TileShape } from './placement';

const ISS_TILE_HOURS = 24;
const ISS_TILE_REPLAN_MS = 3_600_000;
const ISS_TILE_REPLAN_KM = 10;

/** How many passes a tile has room for: the first as its figure, the others in rows. */
export const ISS_TILE_PASSES: Readonly<Record<TileShape, number>> = { small: 1, wide: 3, tall: 6, large: 6 };

/** The passes of one day, and what they were worked out from. */
export interface IssTilePlan {
  /**
   * Compared by identity, so the caller must hand in the same object for as long as the elements
   * are the same.
   */
  readonly tle: IssTle;
  readonly here: LatLon;
  readonly at: number;
  readonly passes: readonly IssPass[];
}

export interface IssTileState {
  readonly state: 'waiting' | 'no-orbit' | 'no-position' | 'ready';
  /**
   * Looked at in the state `ready` alone. They must come earliest first and without those already
   * over, since the view neither sorts nor drops any.
   */
  readonly passes: readonly IssPass[];
  readonly now: number;
}

export function issPlanStale(plan: IssTilePlan | null, tle: IssTle, here: LatLon, now: number): boolean {
  // A time before the plan means that the clock was set back. The age limit is exclusive:
  // 59:59.999 after `at` still serves, 60:00 does not.
  if (!plan || plan.tle !== tle || now < plan.at || now - plan.at >= ISS_TILE_REPLAN_MS) return true;
  // Exactly ten kilometres still serve.
  return distanceKm(plan.here, here) > ISS_TILE_REPLAN_KM;
}

/** With the lowest floor there is, so that another one chosen later needs no new plan. */
export function planIssTile(tle: IssTle, here: LatLon, now: number): IssTilePlan {
  // Rounds down to the full minute, so 12:00:30 gives 12:00:00. The plan is never dated after the
  // `now` it was made with, and its hour ends up to a minute sooner.
  const at = now - (now % MINUTE_MS);
  return { tle, here, at, passes: currentIssPasses(tle, here, at, ISS_TILE_HOURS, ISS_LIST_FLOOR_MIN) };
}

export function plannedPasses(plan: IssTilePlan, floor: number, now: number): readonly IssPass[] {
  // The floor is inclusive and meets the unrounded elevation. It is applied at each reading, so a
  // changed floor needs no new search.
  return passesAhead(plan.passes, now).filter(({ maxElevation }) => maxElevation >= floor);
}

export interface IssTileRow {
  readonly key: number;
  readonly time: string;
  readonly peak: string;
  readonly minutes: string;
}

export interface IssTileView {
  readonly value: string | null;
  /**
   * Set when the clock text has a second part, such as PM; null for a 24-hour time and while a
   * pass is under way.
   */
  readonly unit: string | null;
  readonly detail: string | null;
  readonly rows: readonly IssTileRow[];
}

/** What a tile with room for `count` passes says. */
export function issTileView(
  { state, passes, now }: IssTileState,
  count: number,
  t: typeof translate,
  clock: (time: number) => string,
): IssTileView {
  // Without a pass there is at most a sentence, and no figure or rows.
  const without = (detail: string | null) => ({ value: null, unit: null, detail, rows: [] });
  if (state === 'waiting') return without(null);
  if (state === 'no-orbit') return without(t('dashboard.iss.noOrbit'));
  if (state === 'no-position') return without(t('dashboard.iss.noPosition'));
  const [next, ...later] = passes;
  if (!next) return without(t('dashboard.iss.none'));

  // `count` includes the next pass, which is the figure: a tile with room for 3 gets two rows, one
  // with room for 1 gets none.
  const rows = later.slice(0, count - 1).map((pass) => ({
    key: pass.riseAt,
    time: clock(pass.riseAt),
    peak: peakText(pass),
    minutes: minutesText(pass, t),
  }));
  // Once the station has risen, its setting matters more than the length of the pass, so the
  // detail names that time instead of the minutes.
  if (next.riseAt <= now) {
    const until = t('dashboard.iss.until', { time: clock(next.setAt) });
    return { value: t('dashboard.iss.now'), unit: null, detail: `${until} · ${peakText(next)}`, rows };
  }
  // "10:53 PM" is a figure with a unit.
  const [value, unit = null] = clock(next.riseAt).split(' ');
  // `split` gives at least one part, so `value` is there even when the time has no space in it.
  return { value: value!, unit, detail: `${peakText(next)} · ${minutesText(next, t)}`, rows };
}

function peakText({ maxElevation, maxAzimuth }: IssPass): string {
  // Rounded for reading alone: 54.6 shows as 55°, and a pass of 9.6 shows as 10° though a floor of
  // 10 leaves it out.
  return `${Math.round(maxElevation)}° ${compassPoint(maxAzimuth)}`;
}

function minutesText(pass: IssPass, t: typeof translate): string {
  return t('dashboard.duration.minutes', { minutes: passMinutes(pass) });
}
