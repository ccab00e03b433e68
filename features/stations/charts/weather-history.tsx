/*
 * Shows what one station's own weather reports say: tiles with the newest reading, then a chart
 * for each quantity that has values. useHistory reads the packet log and makes samples of it with
 * weatherSamples, and HistoryFrame gets that history along with the function that draws a read.
 * Within Measured the samples go two ways: the last one to the tiles, the whole list through
 * weatherSeries into the charts. Units are applied on the second way by weatherSeries, so the
 * chart code just adds the unit names and number formats.
 */
import { useMemo } from 'react';
import type { Weather } from '../../../core';
import type { UnitSet } from '../../../foundation/locale/format-measure';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { useTheme, useUnits } from '../../../ui';
import { WEATHER_SERIES_COLORS, type WeatherColors } from './chart-colors';
import { HistoryCaption, HistoryFrame, UpdatedLine, useChartTime } from './history-frame';
import { type ChartSeries, SeriesChart, type SeriesChartProps } from './series-chart';
import { StatTile, StatTiles } from './stat-tile';
import { type HistoryRead, useHistory } from './use-history';
import { cardinal, type WeatherSample, weatherSamples, weatherSeries } from './weather-series';

/** What a weather station measured in the last hours or days. */
export function WeatherHistory({ callsign }: { readonly callsign: string }) {
  // weatherSamples is passed as the module's own function because useHistory has it among the
  // dependencies of its effect. An arrow function written here would be new with each render, and
  // each finished read would start another.
  return (
    <HistoryFrame kind="weatherHistory" callsign={callsign} history={useHistory(callsign, weatherSamples)}>
      {(read) => <Measured read={read} />}
    </HistoryFrame>
  );
}

/**
 * Draws one read. It needs at least one sample, and the samples in order of time.
 */
function Measured({ read }: { readonly read: HistoryRead<WeatherSample> }) {
  // weatherSamples sorts the oldest first, so the last is the newest. The "!" checks nothing: with
  // an empty list the next use of newest would throw.
  const newest = read.samples.at(-1)!;
  const formatTime = useChartTime(read);
  const { from, to, gaps } = read;
  // useCharts is a hook although it is called within the markup, so no early return may come
  // before it. The chart titles are the keys and have to differ from one another.
  return (
    <>
      <Newest weather={newest.weather} />
      <UpdatedLine kind="weatherHistory" at={newest.at} />
      {useCharts(read.samples).map((chart) => (
        <SeriesChart key={chart.title} {...chart} {...{ from, to, gaps, formatTime }} />
      ))}
      <HistoryCaption kind="weatherHistory" read={read} />
    </>
  );
}

/**
 * A reading that the report lacks becomes a dash, while 0 is shown as a reading. Pressure comes in
 * tenths of a hectopascal: 10132 is shown as 1013.2 hPa.
 */
function Newest({ weather }: { readonly weather: Weather }) {
  const t = useT();
  const units = useUnits();
  const { temperature, humidity, windSpeed, windDirection, pressure } = weather;
  // Tested against undefined and not for truth, since 0 degrees is a real direction. It is seen
  // only behind a wind speed.
  const direction = windDirection === undefined ? '' : ` ${cardinal(windDirection)}`;
  return (
    <StatTiles>
      <StatTile
        label={t('weatherHistory.stat.temp')}
        value={temperature === undefined ? '—' : units.temperature(temperature)}
      />
      <StatTile label={t('weatherHistory.humidity')} value={humidity === undefined ? '—' : `${humidity}%`} />
      <StatTile
        label={t('weatherHistory.wind')}
        value={windSpeed === undefined ? '—' : units.wind(windSpeed) + direction}
      />
      <StatTile
        label={t('weatherHistory.pressure')}
        value={pressure === undefined ? '—' : `${(pressure / 10).toFixed(1)} hPa`}
      />
    </StatTiles>
  );
}

/**
 * The props that differ by quantity. Measured adds the time range, the gaps and the time format,
 * which are the same for all charts of a read.
 */
type Chart = Pick<SeriesChartProps, 'title' | 'unit' | 'series' | 'floor' | 'flatBand' | 'directions' | 'formatValue'>;

/**
 * Makes a formatter with a fixed number of decimals: decimals(1) turns 2 into "2.0".
 */
const decimals = (count: number) => (value: number) => value.toFixed(count);
const [WITH_ONE, WITH_TWO, WITH_NONE] = [decimals(1), decimals(2), decimals(0)];

/** One for each quantity that was measured at all. */
function useCharts(samples: readonly WeatherSample[]): readonly Chart[] {
  // The charts are kept until one of the four inputs changes. A new read brings a new samples
  // array and so new charts; other renders reuse the old ones.
  const t = useT();
  const units = useUnits();
  const colors = WEATHER_SERIES_COLORS[useTheme().scheme];
  return useMemo(() => chartsOf(samples, units, colors, t), [samples, units, colors, t]);
}

function chartsOf(
  samples: readonly WeatherSample[],
  units: UnitSet,
  colors: WeatherColors,
  t: Translate,
): readonly Chart[] {
  // From here on the values are in the operator's units and must not be converted again.
  const measured = weatherSeries(samples, units);
  const inInches = units.rainUnit === 'in';
  const { rainUnit } = units;
  // Shared by the three rain charts. The band goes through rainValue like the readings, which
  // weatherSeries divides by 100 first, so 0.1 stands for ten of the reported hundredths.
  const rain = {
    unit: rainUnit,
    color: colors.rain,
    floor: 0,
    flatBand: units.rainValue(0.1),
    formatValue: inInches ? WITH_TWO : WITH_ONE,
  };
  // A chart with one line, whose label is the title. The color is taken out because it belongs to
  // the line; the rest of the look belongs to the chart.
  const single = (
    title: string,
    points: ChartSeries['points'],
    { color, ...look }: Omit<Chart, 'title' | 'series'> & { readonly color: string },
  ): Chart => ({ title, series: [{ label: title, color, points }], ...look });

  // The order here is the order on the screen. Wind has two lines, and one without points is
  // dropped, so a station that reports no gusts gets the speed alone. Snowfall isn't divided by
  // 100 as rain is, so its band of 0.5 is on the scale of the report itself.
  const charts: readonly Chart[] = [
    single(t('weatherHistory.chart.temperature'), measured.temperature, {
      unit: units.temperatureUnit,
      color: colors.temperature,
    }),
    {
      title: t('weatherHistory.wind'),
      unit: units.windUnit,
      series: [
        { label: t('weatherHistory.series.speed'), color: colors.windSpeed, points: measured.windSpeed },
        { label: t('weatherHistory.series.gust'), color: colors.windGust, points: measured.windGust, dashed: true },
      ].filter(({ points }) => points.length > 0),
      floor: 0,
      directions: measured.windDirection,
    },
    single(t('weatherHistory.chart.rainHour'), measured.rain, rain),
    single(t('weatherHistory.chart.rainMidnight'), measured.rainMidnight, rain),
    single(t('weatherHistory.chart.rain24h'), measured.rain24h, rain),
    single(t('weatherHistory.chart.snowfall'), measured.snowfall, {
      unit: rainUnit,
      color: colors.snowfall,
      floor: 0,
      flatBand: units.rainValue(0.5),
      formatValue: inInches ? WITH_ONE : WITH_NONE,
    }),
    single(t('weatherHistory.humidity'), measured.humidity, { unit: '%', color: colors.humidity, floor: 0 }),
    single(t('weatherHistory.pressure'), measured.pressure, {
      unit: 'hPa',
      color: colors.pressure,
      formatValue: WITH_ONE,
    }),
    single(t('weatherHistory.chart.luminosity'), measured.luminosity, {
      unit: 'W/m²',
      color: colors.luminosity,
      floor: 0,
    }),
  ];
  // A chart whose lines were all dropped goes too, as some() is false for an empty list.
  return charts.filter(({ series }) => series.some(({ points }) => points.length > 0));
}
