/*
 * Turns a weather report into labelled rows, with temperature, wind, rain and snow formatted
 * through the caller's unit set, and pressure, humidity and light in fixed units. Values that were
 * not measured pass through as false, undefined or an empty text, and one filter at the end
 * removes their rows. The helpers for wind and rain rely on that: they return an empty text when
 * they have nothing to tell.
 */
import type { Weather } from '../../core';
import type { UnitSet } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import { cardinal } from '../stations/charts/weather-series';
import type { DecodedRow } from './decoded-rows';

/** A weather report, one row for each thing that was measured. */
export function weatherRows(weather: Weather, units: UnitSet): DecodedRow[] {
  const { temperature, humidity, pressure, snowfall, luminosity } = weather;
  // The tests against undefined keep a measured zero, since 0% humidity is a reading and "0%" is a
  // non-empty text. Pressure arrives in tenths, so 10132 reads "1013.2 hPa".
  const rows: readonly (readonly [label: string, value: string | false | undefined])[] = [
    [t('weatherHistory.stat.temp'), temperature !== undefined && units.temperature(temperature)],
    [t('weatherHistory.wind'), windText(weather, units)],
    [t('weatherHistory.humidity'), humidity !== undefined && `${humidity}%`],
    [t('weatherHistory.pressure'), pressure !== undefined && `${(pressure / 10).toFixed(1)} hPa`],
    [t('packetDetail.field.rain'), rainText(weather, units)],
    [
      t('packetDetail.field.snow'),
      snowfall !== undefined && t('packetDetail.rain.day', { amount: rainAmount(snowfall, units) }),
    ],
    [t('packetDetail.field.light'), luminosity !== undefined && `${luminosity} W/m²`],
  ];
  return rows.flatMap(([label, value]) => (value ? [{ label, value }] : []));
}

function windText({ windSpeed, windGust, windDirection }: Weather, units: UnitSet): string {
  return [
    windSpeed !== undefined && units.wind(windSpeed),
    windGust !== undefined && t('packetDetail.wind.gust', { speed: units.wind(windGust) }),
    windDirection !== undefined &&
      t('packetDetail.wind.from', { degrees: windDirection, cardinal: cardinal(windDirection) }),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Rain comes in hundredths of an inch, snow in whole ones. */
function rainText({ rainLastHour, rainLast24Hours, rainSinceMidnight }: Weather, units: UnitSet): string {
  const amounts = [
    ['packetDetail.rain.hour', rainLastHour],
    ['packetDetail.rain.day', rainLast24Hours],
    ['packetDetail.rain.midnight', rainSinceMidnight],
  ] as const;
  // Dividing by 100 gives rainAmount the inches it expects: 25 becomes 0.25. Each amount that is
  // present gets its own line within the one row.
  return amounts
    .flatMap(([key, amount]) => (amount === undefined ? [] : [t(key, { amount: rainAmount(amount / 100, units) })]))
    .join('\n');
}

function rainAmount(inches: number, { rainValue, rainUnit }: UnitSet): string {
  // An inch is a coarse unit, so it gets two decimals where other units get one.
  return `${rainValue(inches).toFixed(rainUnit === 'in' ? 2 : 1)} ${rainUnit}`;
}
