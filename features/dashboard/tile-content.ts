import type { UnitSet } from '../../foundation/locale/format-measure';
import { dateShort } from '../../foundation/locale/format-time';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { dayStart } from '../../storage/statistics/local-days';
import { ISS_TILE_PASSES, type IssTileRow, type IssTileState, issTileView } from './iss-tile';
import { type DashboardNumbers, numbersForBar } from './numbers';
import type { DashboardBar, DashboardPeriod } from './periods';
import { type DashboardTile, hasBars, shapeOf } from './placement';
import { NO_VALUE, type TileFigures, tileView } from './tile-figures';
import { type DashboardFilter, foldOf, type Metric, TILE_SPECS, type TileSpec, tileSeries } from './tile-specs';

/** What the whole board shows. */
export interface Shown {
  /** Null before any have been read. */
  readonly numbers: DashboardNumbers | null;
  readonly period: DashboardPeriod;
  readonly filter: DashboardFilter;
  /** The day that was picked on one of the charts. */
  readonly selectedDay: string | null;
  readonly iss: IssTileState;
}

export interface TileContent {
  readonly label: string;
  readonly figures: TileFigures | null;
  readonly rfOnly: boolean;
  readonly bars: readonly DashboardBar[];
  /** The bar that holds the picked day. */
  readonly selected: number | null;
  /** Of that bar. */
  readonly days: string | null;
  /** The same, with what its figures are. */
  readonly dates: string | null;
  readonly stack: readonly Metric[] | null;
  readonly internet: boolean;
  /** Of the space station, after the next one. */
  readonly passes: readonly IssTileRow[];
}

/** What one tile makes of the board's numbers. */
export function tileContent(
  tile: DashboardTile,
  { numbers, period, filter, selectedDay }: Omit<Shown, 'iss'>,
  units: UnitSet,
  t: Translate,
): TileContent {
  const spec: TileSpec = TILE_SPECS[tile.id];
  const variant = tileSeries(tile.id, filter);
  const bars = (variant && hasBars(tile) && numbers?.bars.get(tile.id)) || [];
  const selected =
    selectedDay === null ? -1 : bars.findIndex(({ from, to }) => from <= selectedDay && selectedDay <= to);
  const bar = bars[selected];
  const figures =
    numbers && variant
      ? bar
        ? tileView(tile.id, numbersForBar(bar, numbers), 'today', units, t, filter)
        : tileView(tile.id, numbers, period, units, t, filter)
      : null;
  const days = bar ? barDays(bar) : null;
  const isBusiest =
    bar &&
    bar.from !== bar.to &&
    [...variant!.series, ...(variant!.day ?? [])].some((one) => foldOf(one) === 'distinct');
  const isStacked = variant && variant.series.length > 1 && variant.series.every((one) => foldOf(one) === 'sum');
  return {
    label: t(`dashboard.tile.${tile.id}`),
    figures,
    rfOnly: variant === null,
    bars,
    selected: bar ? selected : null,
    days,
    dates: isBusiest ? `${days} · ${t('dashboard.day.busiest')}` : days,
    stack: isStacked ? variant.series : null,
    internet: filter === 'is' && spec.paths !== undefined,
    passes: [],
  };
}

/** The tile that looks ahead: no period and no filter changes what it says. */
export function issTileContent(
  tile: DashboardTile,
  { iss }: Pick<Shown, 'iss'>,
  clock: (time: number) => string,
  t: Translate,
): TileContent {
  const shape = shapeOf(tile);
  const { value, unit, detail, rows } = issTileView(iss, ISS_TILE_PASSES[shape], t, clock);
  return {
    label: t(shape === 'small' ? 'dashboard.tile.issPass' : 'dashboard.tile.issPass.more'),
    figures: { value: value ?? NO_VALUE, unit, detail },
    rfOnly: false,
    bars: [],
    selected: null,
    days: null,
    dates: null,
    stack: null,
    internet: false,
    passes: rows,
  };
}

/** "4 Jun", or "4 Jun – 10 Jun" */
function barDays({ from, to }: DashboardBar): string {
  const [first, last] = [from, to].map((day) => dateShort(dayStart(day)));
  return from === to ? first! : `${first} – ${last}`;
}
