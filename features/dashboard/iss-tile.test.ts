/*
 * Checks the ISS tile in two halves: the texts made from given passes, and the life of a plan
 * worked out from real orbital elements. The first half uses invented passes, so the expected
 * texts follow from their numbers alone. The second runs the actual pass search and tests both
 * sides of each limit that makes a plan stale.
 */
import { expect, test } from 'vitest';
import { clockTime } from '../../foundation/locale/format-time';
import { t } from '../../foundation/locale/language';
import { parseTle } from '../iss/orbit';
import type { IssPass } from '../iss/passes/iss-pass';
import { ISS_TILE_PASSES, type IssTileState, issPlanStale, issTileView, planIssTile, plannedPasses } from './iss-tile';

const MINUTE = 60_000;
/**
 * Made from local date parts, since the expected texts are local clock times; 95 minutes later it
 * is 00:28 on the next day.
 */
const evening = new Date(2026, 5, 1, 22, 53).getTime();

function passAt(riseAt: number, maxElevation: number): IssPass {
  const setAt = riseAt + 10 * MINUTE;
  // `issTileView` reads the azimuth of the peak, 135° or SE, and not `maxAt`, which may therefore
  // equal the rise here.
  return { riseAt, maxAt: riseAt, setAt, maxElevation, riseAzimuth: 0, maxAzimuth: 135, setAzimuth: 0 };
}

const passes = [passAt(evening, 54.6), passAt(evening + 95 * MINUTE, 12), passAt(evening + 190 * MINUTE, 30)];
const ready = (now: number): IssTileState => ({ state: 'ready', passes, now });

test('the tile tells the next pass, and those after it as far as it has room', () => {
  const clock = (time: number) => clockTime(time, true);
  // One millisecond before the rise the pass is still to come, so its time is the figure. Room for
  // one pass leaves no rows.
  const small = issTileView(ready(evening - 1), ISS_TILE_PASSES.small, t, clock);
  expect(small).toEqual({ value: '10:53', unit: 'PM', detail: '55° SE · 10 min', rows: [] });
  // At the very moment of the rise the pass counts as under way. Room for three leaves two rows
  // below it.
  const wide = issTileView(ready(evening), ISS_TILE_PASSES.wide, t, clockTime);
  expect(wide).toMatchObject({ value: 'Now', unit: null, detail: 'until 23:03 · 55° SE' });
  expect(wide.rows.map(({ time, peak }) => `${time} ${peak}`)).toEqual(['00:28 12° SE', '02:03 30° SE']);

  const without = (['waiting', 'no-orbit', 'no-position', 'ready'] as const).map(
    (state) => issTileView({ state, passes: [], now: 0 }, 1, t, clock).detail,
  );
  expect(without).toEqual([null, 'No orbit data yet', 'Needs your position', 'No pass in 24 hours']);
});

test('a plan serves for an hour, ten kilometres and one set of elements', () => {
  const lines = [
    '1 25544U 98067A   08264.51782528 -.00002182  00000-0 -11606-4 0  2927',
    '2 25544  51.6416 247.4627 0006703 130.5360 325.0288 15.72125391563537',
  ].join('\n');
  const tle = parseTle(lines)!;
  const here = { latitude: 48, longitude: 11 };
  const at = Date.UTC(2008, 8, 21);
  // Made half a minute late on purpose: the plan is dated back to the full minute, so `at` itself
  // is not before it and its hour runs from `at`.
  const plan = planIssTile(tle, here, at + 30_000);
  // A degree of latitude is about 111.2 km, so moving north alone gives a known distance.
  const north = (km: number) => ({ ...here, latitude: 48 + km / 111.2 });
  expect(issPlanStale(null, tle, here, at)).toBe(true);
  expect([at, at + 60 * MINUTE - 1].map((now) => issPlanStale(plan, tle, north(9.9), now))).toEqual([false, false]);
  // A clock set back behind the plan makes it stale, as does the full hour.
  expect([at - 1, at + 60 * MINUTE].map((now) => issPlanStale(plan, tle, here, now))).toEqual([true, true]);
  // A copy of the elements with equal contents still counts as another set, because they are
  // compared by identity.
  expect([issPlanStale(plan, tle, north(10.1), at), issPlanStale(plan, { ...tle }, here, at)]).toEqual([true, true]);
  // One plan answers for several floors; a higher one just leaves fewer of its passes.
  expect([5, 10, 30].map((floor) => plannedPasses(plan, floor, at).length)).toEqual([6, 5, 4]);
});
