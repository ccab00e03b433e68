import type { StatisticsApi } from '../../engine/app-engine';
import type { StatMetric, StatsScope, TotalMetric } from '../../storage';
import { buildBars, type DashboardBar, type DashboardPeriod, type DayValue, periodRange } from './periods';
import { type DashboardTile, hasBars } from './placement';
import {
  type DashboardFilter,
  isOtaMetric,
  type Metric,
  type TileId,
  type TileVariant,
  tileSeries,
} from './tile-specs';

const MAX_BARS = 53;

/** Different stations in a period, and how many of them were never there before. */
interface RosterCount {
  readonly seen: number;
  readonly fresh: number;
}

interface FarthestStation {
  readonly call: string;
  readonly meters: number;
}

/** What the tiles show of a period. */
export interface DashboardNumbers {
  readonly totals: Readonly<Record<TotalMetric, number>>;
  readonly heard: RosterCount;
  readonly heardRf: RosterCount;
  readonly carried: RosterCount;
  /** Known of all time alone. */
  readonly farthestCarrier: FarthestStation | null;
  readonly farthestHeard: FarthestStation | null;
  readonly bars: ReadonlyMap<TileId, readonly DashboardBar[]>;
  /** Null while nothing has been counted. */
  readonly firstDay: string | null;
}

export interface AskedNumbers {
  readonly tiles: readonly DashboardTile[];
  readonly period: DashboardPeriod;
  readonly filter?: DashboardFilter;
  readonly scope?: StatsScope;
  readonly now: number;
}

/** Reads one thing after another, so that packets are filed in between. */
export async function loadDashboard(
  statistics: StatisticsApi,
  { tiles, period, filter = 'all', scope = 'device', now }: AskedNumbers,
): Promise<DashboardNumbers> {
  const firstDay = await statistics.firstDay({ scope });
  const { from, to, since, seriesFrom } = periodRange(period, now, firstDay);
  const totals = await statistics.totals({ scope, to, ...(from !== undefined && { from }) });
  const rosterPeriod = { scope, ...(since !== null && { since }) };
  const heard = await statistics.roster('heard', rosterPeriod);
  const heardRf = await statistics.roster('heard-rf', rosterPeriod);
  const carried = await statistics.roster('carried', rosterPeriod);
  const ever = period === 'all';
  const farthestCarrier = ever ? await statistics.farthest('carried', { scope }) : null;
  const farthestHeard = ever ? await statistics.farthest('heard-rf', { scope }) : null;

  const daysOf = (metric: StatMetric) => statistics.series(metric, { scope, from: seriesFrom, to });
  const bars = new Map<TileId, readonly DashboardBar[]>();
  for (const tile of tiles) {
    const variant = hasBars(tile) ? tileSeries(tile.id, filter) : null;
    const days = variant && (await variantDays(variant, daysOf));
    if (days) bars.set(tile.id, buildBars(days, variant.series, MAX_BARS));
  }
  return { totals, heard, heardRf, carried, farthestCarrier, farthestHeard, bars, firstDay };
}

/** Null where a tile has nothing that the station counts. */
async function variantDays(
  { series, day = [], less }: TileVariant,
  daysOf: (metric: StatMetric) => Promise<readonly DayValue[]>,
): Promise<ReadonlyMap<Metric, readonly DayValue[]> | null> {
  const days = new Map<Metric, readonly DayValue[]>();
  for (const metric of [...series, ...day]) {
    if (!isOtaMetric(metric)) days.set(metric, await daysOf(metric));
  }
  const [first] = series;
  if (less && first && !isOtaMetric(less)) {
    const taken = await daysOf(less);
    const rest = days
      .get(first)
      ?.map((one, index) => ({ ...one, value: Math.max(0, one.value - taken[index]!.value) }));
    if (rest) days.set(first, rest);
  }
  return days.size > 0 ? days : null;
}

/** The numbers of the days that one bar covers. It knows those of its own tile. */
export function numbersForBar({ values }: DashboardBar, numbers: DashboardNumbers): DashboardNumbers {
  const read = (metric: Metric) => values.get(metric) ?? 0;
  const seen = (metric: Metric) => ({ seen: read(metric), fresh: 0 });
  const metrics = Object.keys(numbers.totals) as TotalMetric[];
  return {
    ...numbers,
    totals: Object.fromEntries(metrics.map((metric) => [metric, read(metric)])) as DashboardNumbers['totals'],
    heard: seen('stations'),
    heardRf: seen('stationsRf'),
    carried: seen('carriers'),
    farthestCarrier: null,
    farthestHeard: null,
  };
}
