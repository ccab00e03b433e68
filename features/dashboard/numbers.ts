import type { StatisticsApi } from '../../engine/app-engine';
import type { StatsScope, TotalMetric } from '../../storage';
import { OTA_FEED_WAITING, type OtaPointsFeed, otaDaySeries, otaTotals } from '../ota/site/points-log';
import type { DashboardService } from './numbers-arrived';
import { buildBars, type DashboardBar, type DashboardPeriod, type DayValue, periodRange } from './periods';
import { type DashboardTile, hasBars } from './placement';
import {
  type DashboardFilter,
  isOtaMetric,
  type Metric,
  type OtaMetric,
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

/** The metrics whose days add up to a period. */
export type CountedMetric = TotalMetric | OtaMetric;

/** What the tiles show of a period. */
export interface DashboardNumbers {
  readonly totals: Readonly<Record<CountedMetric, number>>;
  /** What the on-the-air tiles were read from. */
  readonly ota: OtaPointsFeed;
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
  readonly ota?: OtaPointsFeed;
  readonly now: number;
  /** The period in the days of the station's statistics, where the station lives elsewhere. */
  readonly countedRange?: DashboardService['periodRange'];
}

/** Reads one thing after another, so that packets are filed in between. */
export async function loadDashboard(
  statistics: StatisticsApi,
  { tiles, period, filter = 'all', scope = 'device', ota = OTA_FEED_WAITING, now, countedRange }: AskedNumbers,
): Promise<DashboardNumbers> {
  const firstDay = await statistics.firstDay({ scope });
  // The points log has times, which become days here.
  const otaRange = periodRange(period, now, firstDay);
  const { from, to, since, seriesFrom } = (await countedRange?.(period, now, firstDay)) ?? otaRange;
  const counted = await statistics.totals({ scope, to, ...(from !== undefined && { from }) });
  const totals = { ...counted, ...otaTotals(ota.log, otaRange.from, otaRange.to) };
  const rosterPeriod = { scope, ...(since !== null && { since }) };
  const heard = await statistics.roster('heard', rosterPeriod);
  const heardRf = await statistics.roster('heard-rf', rosterPeriod);
  const carried = await statistics.roster('carried', rosterPeriod);
  const ever = period === 'all';
  const farthestCarrier = ever ? await statistics.farthest('carried', { scope }) : null;
  const farthestHeard = ever ? await statistics.farthest('heard-rf', { scope }) : null;

  const otaDaysOf = otaDaySeries(ota.log, otaRange.seriesFrom, otaRange.to);
  const daysOf = async (metric: Metric) =>
    isOtaMetric(metric) ? otaDaysOf(metric) : statistics.series(metric, { scope, from: seriesFrom, to });
  const bars = new Map<TileId, readonly DashboardBar[]>();
  for (const tile of tiles) {
    const variant = hasBars(tile) ? tileSeries(tile.id, filter) : null;
    if (variant && variant.series.length > 0) {
      const days = await variantDays(variant, daysOf);
      bars.set(tile.id, buildBars(days, variant.series, MAX_BARS));
    }
  }
  return { totals, ota, heard, heardRf, carried, farthestCarrier, farthestHeard, bars, firstDay };
}

async function variantDays(
  { series, day = [], less }: TileVariant,
  daysOf: (metric: Metric) => Promise<readonly DayValue[]>,
): Promise<ReadonlyMap<Metric, readonly DayValue[]>> {
  const days = new Map<Metric, readonly DayValue[]>();
  for (const metric of [...series, ...day]) days.set(metric, await daysOf(metric));
  const [first] = series;
  if (less && first) {
    const taken = await daysOf(less);
    const rest = days
      .get(first)
      ?.map((one, index) => ({ ...one, value: Math.max(0, one.value - taken[index]!.value) }));
    if (rest) days.set(first, rest);
  }
  return days;
}

/** The numbers of the days that one bar covers. It knows those of its own tile. */
export function numbersForBar({ values }: DashboardBar, numbers: DashboardNumbers): DashboardNumbers {
  const read = (metric: Metric) => values.get(metric) ?? 0;
  const seen = (metric: Metric) => ({ seen: read(metric), fresh: 0 });
  const metrics = Object.keys(numbers.totals) as CountedMetric[];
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
