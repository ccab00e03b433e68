/*
 * Shows the hourly weather records that useWorldWeather gives for a station, as tiles for the
 * newest hour and charts for the chosen range. WorldWeatherHistory cuts the records to the range
 * and decides between a loading note, an empty note and Measured. Measured passes the last hour to
 * the tiles and the whole list to worldWeatherCharts, which makes points in the operator's units.
 * A missing value is null in these records, not undefined as in the station's own reports, and the
 * checks here depend on that.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import type { UnitSet } from '../../../foundation/locale/format-measure';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { HOUR_MS } from '../../../foundation/time/durations';
import { makeStyles, useClock, useNow, useTheme, useUnits } from '../../../ui';
import { useWorldWeather } from '../../world/use-world-station';
import type { WorldWeatherHour } from '../../world/world-answers';
import { WEATHER_SERIES_COLORS, type WeatherColors } from './chart-colors';
import type { SeriesPoint } from './chart-geometry';
import { HistoryHead, useChartTime } from './history-frame';
import { SeriesChart, type SeriesChartProps } from './series-chart';
import { StatTile, StatTiles } from './stat-tile';
import { cardinal } from './weather-series';

/** Between the middles of two hours there is one hour, unless one is missing. */
const GAP_MS = 1.5 * HOUR_MS;

/**
 * "as const" keeps the hours as the literal numbers 24, 72 and 168, so that the chosen range can
 * be no other number.
 */
const RANGES = [
  { label: '24H', hours: 24 },
  { label: '3D', hours: 72 },
  { label: '7D', hours: 168 },
] as const;

/**
 * The id is what the records are asked for with; the name is what the reader sees in the empty
 * note.
 */
interface WorldWeatherHistoryProps {
  readonly id: string;
  readonly name: string;
}

/** What the back-end remembers of a station's weather, hour by hour. */
export function WorldWeatherHistory({ id, name }: WorldWeatherHistoryProps) {
  const styles = useStyles();
  const t = useT();
  // The range isn't handed to useWorldWeather. Choosing another one filters the same records again
  // and asks for nothing new.
  const [range, setRange] = useState<(typeof RANGES)[number]['hours']>(24);
  const known = useWorldWeather(id);
  const to = useNow(true);
  const from = to - range * HOUR_MS;
  // A record starts at "at" and lasts an hour, so it stays as long as its end isn't before the
  // range. With a range from 10:20, the hour of 10:00 ends at 11:00 and stays, while that of 9:00
  // ends at 10:00 and goes.
  const hours = known?.hours.filter(({ at }) => at + HOUR_MS >= from) ?? [];
  // The list is also empty while nothing is known yet, so undefined has to be tested first.
  // Otherwise loading would look like a station without weather.
  return (
    <View>
      <HistoryHead title={t('world.weather.title')} ranges={RANGES} chosen={range} onChoose={setRange} />
      {known === undefined ? (
        <Text style={styles.note}>{t('weatherHistory.loading')}</Text>
      ) : hours.length === 0 ? (
        <Text style={styles.note}>{t('world.weather.empty', { callsign: name })}</Text>
      ) : (
        <Measured hours={hours} from={from} to={to} />
      )}
    </View>
  );
}

/**
 * The hours must be in order of time and at least one. Nothing here sorts them, and the parent
 * shows a note in place of an empty list.
 */
interface MeasuredProps {
  readonly hours: readonly WorldWeatherHour[];
  readonly from: number;
  readonly to: number;
}

/**
 * The tiles, the line with the hour's age and the charts share the same "to", so the age is
 * counted from the right edge of the charts.
 */
function Measured({ hours, from, to }: MeasuredProps) {
  const styles = useStyles();
  const t = useT();
  const units = useUnits();
  const colors = WEATHER_SERIES_COLORS[useTheme().scheme];
  const { clock } = useClock();
  const formatTime = useChartTime({ from, to });
  // The last record counts as the newest, which holds only while the list runs from old to new.
  const newest = hours.at(-1)!;
  // The charts are built with each render. A memo over hours wouldn't last, since the parent's
  // filter makes a new array whenever it renders. As for GAP_MS, neighbouring points are 1 hour
  // apart, and 2 when an hour is missing, so 1.5 lies between the two cases.
  return (
    <>
      <Newest hour={newest} />
      <Text style={styles.hour}>
        {t('world.weather.hour', { clock: clock(newest.at), age: relativeAgePhrase(newest.at, to) })}
      </Text>
      {worldWeatherCharts(hours, units, colors, t).map((chart) => (
        <SeriesChart key={chart.title} {...chart} {...{ from, to, formatTime }} gapMs={GAP_MS} />
      ))}
      <Text style={styles.caption}>{t('world.weather.caption')}</Text>
    </>
  );
}

/**
 * Reads the record directly and not the chart points, so it converts the units itself: pressure is
 * divided by ten here as well. Humidity is rounded to whole percents, 81.6 becoming 82%.
 */
function Newest({ hour }: { readonly hour: WorldWeatherHour }) {
  const t = useT();
  const units = useUnits();
  const { tempAvg, humidity, wind, direction, pressure } = hour;
  // Here "from" is the compass point the wind is given with, not a time as in the other
  // components. Null is the test because 0 degrees gives N.
  const from = direction === null ? '' : ` ${cardinal(direction)}`;
  return (
    <StatTiles>
      <StatTile label={t('weatherHistory.stat.temp')} value={tempAvg === null ? '—' : units.temperature(tempAvg)} />
      <StatTile label={t('weatherHistory.humidity')} value={humidity === null ? '—' : `${Math.round(humidity)}%`} />
      <StatTile label={t('weatherHistory.wind')} value={wind === null ? '—' : units.wind(wind) + from} />
      <StatTile
        label={t('weatherHistory.pressure')}
        value={pressure === null ? '—' : `${(pressure / 10).toFixed(1)} hPa`}
      />
    </StatTiles>
  );
}

/**
 * The props that differ by quantity; Measured adds the time range, the time format and the gap
 * length.
 */
type WorldChart = Pick<
  SeriesChartProps,
  'title' | 'unit' | 'series' | 'floor' | 'flatBand' | 'directions' | 'formatValue'
>;

/** One for each quantity that was measured at all. */
function worldWeatherCharts(
  hours: readonly WorldWeatherHour[],
  units: UnitSet,
  colors: WeatherColors,
  t: Translate,
): readonly WorldChart[] {
  /** Each value stands in the middle of its hour. */
  const series = (field: keyof WorldWeatherHour, shown = (value: number) => value): readonly SeriesPoint[] =>
    hours.flatMap(({ at, [field]: value }) => (value === null ? [] : [{ at: at + HOUR_MS / 2, value: shown(value) }]));
  // Mean, highest and lowest temperature all go through this one conversion, so the three lines
  // share a scale.
  const degrees = (field: keyof WorldWeatherHour) => series(field, units.temperatureValue);
  // The label is used for both temperature and wind. The extremes share a color and dashes, which
  // set them apart from the mean.
  const mean = { label: t('world.weather.series.mean') };
  const extremes = { color: colors.temperatureRange, dashed: true };
  const temperature = { ...mean, color: colors.temperature, points: degrees('tempAvg') };
  const wind = [
    { ...mean, color: colors.windSpeed, points: series('wind', units.windValue) },
    {
      label: t('world.weather.series.peakGust'),
      color: colors.windGust,
      points: series('gust', units.windValue),
      dashed: true,
    },
  ];
  // Used as the title of the chart and, through single, as the label of its line.
  const rainTitle = t('weatherHistory.chart.rainHour');
  const single = (title: string, color: string, points: readonly SeriesPoint[]) => ({
    title,
    series: [{ label: title, color, points }],
  });

  // The final filter looks for points, so a chart is left out by giving it no lines. Temperature
  // does so when the mean is missing, even if highs and lows are there. Wind drops its empty lines
  // one by one. Directions are kept just for hours with a speed above 0, as in weatherSeries. Rain
  // comes in hundredths: 25 goes into rainValue as 0.25.
  const charts: readonly WorldChart[] = [
    {
      title: t('weatherHistory.chart.temperature'),
      unit: units.temperatureUnit,
      // Without a mean there is nothing that the others could be the limits of.
      series:
        temperature.points.length === 0
          ? []
          : [
              { label: t('world.weather.series.max'), ...extremes, points: degrees('tempMax') },
              temperature,
              { label: t('world.weather.series.min'), ...extremes, points: degrees('tempMin') },
            ],
    },
    {
      title: t('weatherHistory.wind'),
      unit: units.windUnit,
      series: wind.filter(({ points }) => points.length > 0),
      floor: 0,
      directions: hours.flatMap(({ at, wind: speed, direction }) =>
        direction !== null && speed !== null && speed > 0 ? [{ at: at + HOUR_MS / 2, value: direction }] : [],
      ),
    },
    {
      ...single(
        rainTitle,
        colors.rain,
        series('rain', (hundredths) => units.rainValue(hundredths / 100)),
      ),
      unit: units.rainUnit,
      floor: 0,
      flatBand: units.rainValue(0.1),
      // Metric amounts get one decimal and others two, as the same rain is a smaller number in
      // inches: 5.08 mm is shown as "5.1", and 0.2 in as "0.20".
      formatValue: (value) => value.toFixed(units.system === 'metric' ? 1 : 2),
    },
    { ...single(t('weatherHistory.humidity'), colors.humidity, series('humidity')), unit: '%', floor: 0 },
    {
      ...single(
        t('weatherHistory.pressure'),
        colors.pressure,
        series('pressure', (tenths) => tenths / 10),
      ),
      unit: 'hPa',
      // The points were already divided by ten, so one decimal keeps the reported tenths.
      formatValue: (value) => value.toFixed(1),
    },
  ];
  // Must come last, after the lines have been chosen. It also drops charts with a line but no
  // points.
  return charts.filter((chart) => chart.series.some(({ points }) => points.length > 0));
}

const useStyles = makeStyles(({ colors, type }) => ({
  note: { ...type.body, color: colors.neutral700, marginHorizontal: 20, marginVertical: 12 },
  hour: { ...type.caption, marginHorizontal: 20, marginTop: 6, marginBottom: 12 },
  caption: { ...type.caption, marginHorizontal: 20, marginTop: 4 },
}));
