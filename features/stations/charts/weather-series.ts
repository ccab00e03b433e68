import { parseLine, type Weather } from '../../../core';
import { fullTurn } from '../../../foundation/great-circle';
import type { UnitSet } from '../../../foundation/locale/format-measure';
import type { StoredPacket } from '../../../storage';
import type { SeriesPoint } from './chart-geometry';

export interface WeatherSample {
  readonly at: number;
  readonly weather: Weather;
}

/** The weather reports among the packets, the oldest first. Many stations also beacon without any reading in between. */
export function weatherSamples(packets: readonly StoredPacket[]): readonly WeatherSample[] {
  return packets
    .flatMap(({ raw, receivedAt }) => {
      const weather = parseLine(raw)?.weather;
      return weather && Object.keys(weather).length > 0 ? [{ at: receivedAt, weather }] : [];
    })
    .sort((a, b) => a.at - b.at);
}

/** One quantity of the reports that have it. */
export function seriesOf(
  samples: readonly WeatherSample[],
  pick: (weather: Weather) => number | null | undefined,
): readonly SeriesPoint[] {
  return samples.flatMap(({ at, weather }) => {
    const value = pick(weather);
    return typeof value === 'number' ? [{ at, value }] : [];
  });
}

const CARDINALS = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] as const;

/** The nearest of eight compass points, in the letters that the weather uses everywhere. */
export function cardinal(degrees: number): string {
  return CARDINALS[Math.round(fullTurn(degrees) / 45) % 8] ?? 'N';
}

/** In the operator's units. */
export interface WeatherSeriesSet {
  readonly temperature: readonly SeriesPoint[];
  readonly humidity: readonly SeriesPoint[];
  readonly pressure: readonly SeriesPoint[];
  readonly windSpeed: readonly SeriesPoint[];
  readonly windGust: readonly SeriesPoint[];
  /** Of the reports with any wind: without it the vane points anywhere. */
  readonly windDirection: readonly SeriesPoint[];
  readonly rain: readonly SeriesPoint[];
  readonly rainMidnight: readonly SeriesPoint[];
  readonly rain24h: readonly SeriesPoint[];
  readonly snowfall: readonly SeriesPoint[];
  readonly luminosity: readonly SeriesPoint[];
}

export function weatherSeries(samples: readonly WeatherSample[], units: UnitSet): WeatherSeriesSet {
  const series = (field: keyof Weather, shown = (value: number) => value) =>
    seriesOf(samples, ({ [field]: value }) => (value === undefined ? null : shown(value)));
  const rain = (hundredths: number) => units.rainValue(hundredths / 100);
  return {
    temperature: series('temperature', units.temperatureValue),
    humidity: series('humidity'),
    pressure: series('pressure', (tenths) => tenths / 10),
    windSpeed: series('windSpeed', units.windValue),
    windGust: series('windGust', units.windValue),
    windDirection: seriesOf(samples, ({ windSpeed = 0, windDirection }) => (windSpeed > 0 ? windDirection : null)),
    rain: series('rainLastHour', rain),
    rainMidnight: series('rainSinceMidnight', rain),
    rain24h: series('rainLast24Hours', rain),
    snowfall: series('snowfall', units.rainValue),
    luminosity: series('luminosity'),
  };
}
