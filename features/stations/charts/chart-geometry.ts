/** How readings over time become lines on a chart: its axis, its curves and what lies under a finger. */

export interface SeriesPoint {
  readonly at: number;
  /** In the unit that the chart shows. */
  readonly value: number;
}

export interface ValueAxis {
  readonly bottom: number;
  readonly top: number;
}

interface AxisOptions {
  /** How far the axis reaches to both sides of values that are all the same. */
  readonly flatBand: number;
  /** The lowest value that there can be. */
  readonly floor?: number;
}

const FLAT = 1e-9;
const HEADROOM = 0.1;

export function valueAxis(points: readonly SeriesPoint[], { flatBand, floor }: AxisOptions): ValueAxis {
  let [lowest, highest] = points.length === 0 ? [0, 1] : [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { value } of points) {
    lowest = Math.min(lowest, value);
    highest = Math.max(highest, value);
  }
  if (highest - lowest < FLAT) {
    // Stations may scale their readings to numbers that don't change when 1 is added.
    const band = Math.max(flatBand, Math.abs(highest) * FLAT);
    lowest -= band;
    highest += band;
  }
  const headroom = (highest - lowest) * HEADROOM;
  return { bottom: Math.max(lowest - headroom, floor ?? Number.NEGATIVE_INFINITY), top: highest + headroom };
}

const STEPS = [1, 2, 2.5, 5, 10];

/** Round values along an axis, about three of them. */
export function niceTicks({ bottom, top }: ValueAxis): readonly number[] {
  if (top - bottom <= 0) return [bottom];
  const rough = (top - bottom) / 3;
  const power = 10 ** Math.floor(Math.log10(rough));
  const step = (STEPS.find((one) => rough / power <= one) ?? 10) * power;
  const tolerance = step / 1e6;
  // Counted, since adding a step to a huge number may leave it as it was.
  const first = Math.ceil(bottom / step);
  const count = Math.floor((top + tolerance) / step) - first + 1;
  const ticks = Array.from({ length: count }, (_, index) => (first + index) * step);
  return ticks.length < 2 ? [bottom, (bottom + top) / 2, top] : ticks;
}

/** Cuts a series where more than `gapMs` passed without a reading. */
export function runsOf(points: readonly SeriesPoint[], gapMs: number): readonly (readonly SeriesPoint[])[] {
  const runs: SeriesPoint[][] = [];
  let previous: SeriesPoint | undefined;
  for (const point of points) {
    if (previous && point.at - previous.at <= gapMs) runs.at(-1)!.push(point);
    else runs.push([point]);
    previous = point;
  }
  return runs;
}

/** On the screen: to the right and down. */
export interface Dot {
  readonly x: number;
  readonly y: number;
}

/**
 * The same line with fewer dots: of those that share a column of the screen, only the first, the last and the outermost
 * can be seen.
 */
export function withoutHidden(dots: readonly Dot[]): readonly Dot[] {
  const seen: Dot[] = [];
  for (let start = 0, end = 0; start < dots.length; start = end) {
    const column = Math.floor(dots[start]!.x);
    let [highest, lowest] = [start, start];
    for (end = start + 1; end < dots.length && Math.floor(dots[end]!.x) === column; end++) {
      if (dots[end]!.y < dots[highest]!.y) highest = end;
      if (dots[end]!.y > dots[lowest]!.y) lowest = end;
    }
    const outermost = [...new Set([start, Math.min(highest, lowest), Math.max(highest, lowest), end - 1])];
    seen.push(...outermost.map((index) => dots[index]!));
  }
  return seen;
}

/** A smooth line through at least two dots, as SVG path data. It never leaves the height between two neighbours. */
export function curveFor(dots: readonly Dot[]): string {
  const [first, second] = dots;
  if (!first || !second) return '';
  const start = `M${place(first.x, first.y)}`;
  if (dots.length === 2) return `${start}L${place(second.x, second.y)}`;

  const slopes = dots.slice(1).map((dot, index) => {
    const width = dot.x - dots[index]!.x;
    return width === 0 ? 0 : (dot.y - dots[index]!.y) / width;
  });
  const tangents = dots.map((_, index) => tangent(slopes[index - 1], slopes[index]));
  const steps = dots.slice(1).map((to, index) => {
    const from = dots[index]!;
    const third = (to.x - from.x) / 3;
    const leaves = place(from.x + third, from.y + tangents[index]! * third);
    const arrives = place(to.x - third, to.y - tangents[index + 1]! * third);
    return `C${leaves} ${arrives} ${place(to.x, to.y)}`;
  });
  return start + steps.join('');
}

/** Level at every peak and trough, so that the curve doesn't rise above its readings. */
function tangent(before: number | undefined, after: number | undefined): number {
  if (before === undefined || after === undefined) return before ?? after ?? 0;
  if (before * after <= 0) return 0;
  const steepness = Math.min(Math.abs((before + after) / 2), 3 * Math.abs(before), 3 * Math.abs(after));
  return Math.sign(before) * steepness;
}

function place(x: number, y: number): string {
  return `${x.toFixed(1)},${y.toFixed(1)}`;
}

/** Of two that are as near, the first one. */
export function nearestTo(points: readonly SeriesPoint[], time: number): SeriesPoint | null {
  let nearest: SeriesPoint | null = null;
  for (const point of points) {
    if (!nearest || Math.abs(point.at - time) < Math.abs(nearest.at - time)) nearest = point;
  }
  return nearest;
}
