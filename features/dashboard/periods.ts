import { addDays, dayStart, localDay } from '../../storage/statistics/local-days';
import { foldOf, type Metric } from './tile-specs';

export const DASHBOARD_PERIODS = ['today', 'week', 'month', 'all'] as const;
export type DashboardPeriod = (typeof DASHBOARD_PERIODS)[number];

/** Days as `localDay` writes them. */
export interface PeriodRange {
  /** Absent where the totals have no beginning. */
  readonly from?: string;
  readonly to: string;
  /** Stations count from here on; null for ever. */
  readonly since: number | null;
  /** The first day of the bars. */
  readonly seriesFrom: string;
}

const WEEK = 7;
const MONTH = 30;
const YEAR = 365;

export function periodRange(period: DashboardPeriod, now: number, firstDay: string | null): PeriodRange {
  const today = localDay(now);
  const lastDays = (count: number) => addDays(today, 1 - count);
  const since = (from: string, seriesFrom = from) => ({ from, to: today, since: dayStart(from), seriesFrom });
  switch (period) {
    case 'today':
      return since(today, lastDays(WEEK));
    case 'week':
      return since(lastDays(WEEK));
    case 'month':
      return since(lastDays(MONTH));
    case 'all': {
      // The middle one of the three: not before the earliest day, not after the latest.
      const [, seriesFrom = today] = [firstDay ?? today, lastDays(YEAR), lastDays(WEEK)].sort();
      return { to: today, since: null, seriesFrom };
    }
  }
}

export interface DayValue {
  readonly day: string;
  readonly value: number;
}

/** One bar of a tile's chart with the days that it covers, both included. */
export interface DashboardBar {
  readonly from: string;
  readonly to: string;
  readonly value: number;
  readonly values: ReadonlyMap<Metric, number>;
}

/** Folds days into at most so many bars, oldest first. The newest are full; what is left over makes the oldest. */
export function buildBars(
  days: ReadonlyMap<Metric, readonly DayValue[]>,
  series: readonly Metric[],
  mostBars: number,
): readonly DashboardBar[] {
  const [calendar = []] = days.values();
  const daysPerBar = Math.max(1, Math.ceil(calendar.length / mostBars));
  const bars: DashboardBar[] = [];
  for (let end = calendar.length; end > 0; end -= daysPerBar) {
    const start = Math.max(0, end - daysPerBar);
    const values = new Map(
      [...days].map(([metric, list]) => [
        metric,
        folded(
          metric,
          list.slice(start, end).map((day) => day.value),
        ),
      ]),
    );
    const heights = series.map((metric) => values.get(metric) ?? 0);
    const value = series.some((metric) => foldOf(metric) === 'max') ? Math.max(...heights) : total(heights);
    bars.unshift({ from: calendar[start]!.day, to: calendar[end - 1]!.day, value, values });
  }
  return bars;
}

/** Whoever was heard on two days is one station, so several days can only show their busiest. */
function folded(metric: Metric, values: readonly number[]): number {
  return foldOf(metric) === 'sum' ? total(values) : Math.max(0, ...values);
}

function total(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0);
}
