import { HOUR_MS, MINUTE_MS } from '../../../foundation/time/durations';
import { type IssTle, issLookAngles, type ObserverPlace } from '../orbit';
import type { IssPass, SkyDirection } from './iss-pass';
import { PICK_TOLERANCE_MS } from './pass-alerts';

/** Degrees that a pass has to reach to be told of, unless the operator has chosen another floor. */
const ISS_PASS_MIN_ELEVATION = 10;
/** The lowest floor that can be chosen: what was found with it needs no new search for another one. */
export const ISS_LIST_FLOOR_MIN = 5;
/** How far ahead the long lists look. */
export const ISS_PASSES_DAYS = 5;

/** Rises, sets and peaks are found to within this. */
const PRECISION_MS = 1000;
/** Below the horizon the station never climbs faster. */
const CLIMB_MS_PER_DEGREE = 12_000;
/** No pass of a station that flies this low takes longer. */
const LONGEST_PASS_MS = 20 * MINUTE_MS;

/** A point of a pass over the sky; what lies below the horizon is told as on it. */
export interface SkyTrackPoint extends SkyDirection {
  readonly at: number;
}

/** Where a pass climbs through an elevation, and where it sinks back through it. */
export interface PassCrossings {
  readonly upAt: number;
  readonly upAzimuth: number;
  readonly downAt: number;
  readonly downAzimuth: number;
}

/** The elevation line of the sky chart is also the floor of the lists, and without one there is still a floor. */
export function issListFloor(lineElevation: number): number {
  return lineElevation > 0 ? lineElevation : ISS_PASS_MIN_ELEVATION;
}

/**
 * The passes that set within a span of time, in their order. One that is under way at the start counts from there; see
 * `currentIssPasses`.
 */
export function nextIssPasses(
  tle: IssTle,
  place: ObserverPlace,
  start: number,
  hours = 24,
  floor = ISS_PASS_MIN_ELEVATION,
  stepSeconds = 30,
): readonly IssPass[] {
  const sky = skyOver(place, tle);
  const step = stepSeconds * 1000;
  const end = start + hours * HOUR_MS;
  const passes: IssPass[] = [];
  const first = sky(start);
  if (!first) return passes;
  let pass = isUp(first) ? { rise: first, highest: first } : null;
  let rests = stepsBelow(first, step);
  for (let at = start + step; at <= end; at += step) {
    if (rests-- > 0) continue;
    const sample = sky(at);
    if (!sample) break;
    rests = stepsBelow(sample, step);
    if (!pass) {
      if (!isUp(sample)) continue;
      const riseAt = edgeOf(sky, at - step, at, isUp);
      pass = { rise: sky(riseAt) ?? { ...sample, at: riseAt }, highest: sample };
    } else if (isUp(sample)) {
      if (sample.elevation > pass.highest.elevation) pass.highest = sample;
    } else {
      const setAt = edgeOf(sky, at, at - step, isUp);
      const { rise, highest } = pass;
      const peak =
        peakBetween(sky, Math.max(rise.at, highest.at - step), Math.min(setAt, highest.at + step)) ?? highest;
      if (peak.elevation >= floor) {
        passes.push({
          riseAt: rise.at,
          maxAt: peak.at,
          setAt,
          maxElevation: peak.elevation,
          riseAzimuth: rise.azimuth,
          maxAzimuth: peak.azimuth,
          setAzimuth: (sky(setAt) ?? sample).azimuth,
        });
      }
      pass = null;
    }
  }
  return passes;
}

/** The passes that haven't set yet. One that is under way is told whole, with its true rise and peak. */
export function currentIssPasses(
  tle: IssTle,
  place: ObserverPlace,
  now: number,
  hours: number,
  floor: number,
): readonly IssPass[] {
  const passes = nextIssPasses(tle, place, now - LONGEST_PASS_MS, hours + LONGEST_PASS_MS / HOUR_MS, floor);
  return passesAhead(passes, now);
}

export function passesAhead(passes: readonly IssPass[], now: number): readonly IssPass[] {
  return passes.filter(({ setAt }) => setAt > now);
}

/** The pass that rises nearest to a time. Newer orbit elements move a pass a little. */
export function findIssPass(
  tle: IssTle,
  place: ObserverPlace,
  riseAt: number,
  tolerance = PICK_TOLERANCE_MS,
): IssPass | null {
  const distance = (pass: IssPass) => Math.abs(pass.riseAt - riseAt);
  const start = riseAt - tolerance - MINUTE_MS;
  const hours = (2 * tolerance + LONGEST_PASS_MS) / HOUR_MS;
  return nextIssPasses(tle, place, start, hours, 0, 15)
    .filter((pass) => distance(pass) <= tolerance)
    .reduce<IssPass | null>((nearest, pass) => (nearest && distance(nearest) <= distance(pass) ? nearest : pass), null);
}

/** The way of a pass over the sky, from its rise to its set. */
export function issPassTrack(
  tle: IssTle,
  place: ObserverPlace,
  { riseAt, setAt }: IssPass,
  stepSeconds = 5,
): readonly SkyTrackPoint[] {
  const sky = skyOver(place, tle);
  const step = Math.max(1, stepSeconds) * 1000;
  const track: SkyTrackPoint[] = [];
  const add = (at: number) => {
    const point = sky(at);
    if (point) track.push({ ...point, elevation: Math.max(0, point.elevation) });
  };
  for (let at = riseAt; at < setAt; at += step) add(at);
  add(setAt);
  return track;
}

/** Null for a pass that stays below the line. */
export function issPassCrossings(
  tle: IssTle,
  place: ObserverPlace,
  { riseAt, maxAt, setAt, maxElevation }: IssPass,
  line: number,
): PassCrossings | null {
  if (maxElevation < line) return null;
  const sky = skyOver(place, tle);
  const isAbove = ({ elevation }: SkyDirection) => elevation >= line;
  const up = sky(Math.round(edgeOf(sky, riseAt, maxAt, isAbove)));
  const down = sky(Math.round(edgeOf(sky, setAt, maxAt, isAbove)));
  return up && down && { upAt: up.at, upAzimuth: up.azimuth, downAt: down.at, downAzimuth: down.azimuth };
}

/** How many steps it certainly stays below the horizon: most of a search is over before it has begun. */
function stepsBelow({ elevation }: SkyDirection, step: number): number {
  return Math.max(0, Math.floor((-elevation * CLIMB_MS_PER_DEGREE) / step));
}

/** Where the station stands at a time; null where the elements don't tell. */
type Sky = (at: number) => SkyTrackPoint | null;

function skyOver(place: ObserverPlace, tle: IssTle): Sky {
  return (at) => {
    const look = issLookAngles(tle, at, place);
    return look && { at, azimuth: look.azimuth, elevation: look.elevation };
  };
}

function isUp({ elevation }: SkyDirection): boolean {
  return elevation > 0;
}

/** Closes in on the moment at which something begins or ends to hold, and answers the last one known to be within. */
function edgeOf(sky: Sky, outside: number, within: number, holds: (point: SkyTrackPoint) => boolean): number {
  let [out, inside] = [outside, within];
  while (Math.abs(inside - out) > PRECISION_MS) {
    const middle = sky((out + inside) / 2);
    if (!middle) break;
    if (holds(middle)) inside = middle.at;
    else out = middle.at;
  }
  return inside;
}

function peakBetween(sky: Sky, from: number, to: number): SkyTrackPoint | null {
  let [low, high] = [from, to];
  while (high - low > PRECISION_MS) {
    const third = (high - low) / 3;
    const [before, after] = [sky(low + third), sky(high - third)];
    if (!before || !after) return null;
    if (before.elevation < after.elevation) low += third;
    else high -= third;
  }
  return sky(Math.round((low + high) / 2));
}
