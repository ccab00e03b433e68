import type { Scheme } from '../../../ui/theme';

/** Four colours that can be told apart, also by most people who see fewer. */
const LIGHT = ['#c8620a', '#2f6fbf', '#7a4fa8', '#0b7f7f'] as const;
const DARK = ['#f0a04b', '#79aef0', '#b896e6', '#3fc1c1'] as const;

type Palette = readonly [first: string, second: string, third: string, fourth: string];

/** One colour stands for the same kind of quantity on every chart. */
const weatherColors = ([first, second, third, fourth]: Palette) => ({
  temperature: first,
  windGust: first,
  luminosity: first,
  temperatureRange: second,
  humidity: second,
  snowfall: second,
  pressure: third,
  windSpeed: fourth,
  rain: fourth,
});

const channelColors = ([first, second, third, fourth]: Palette) => [fourth, first, second, third, fourth] as const;

export type WeatherColors = Readonly<ReturnType<typeof weatherColors>>;

export const WEATHER_SERIES_COLORS: Readonly<Record<Scheme, WeatherColors>> = {
  light: weatherColors(LIGHT),
  dark: weatherColors(DARK),
};

/** By channel. */
export const TELEMETRY_CHANNEL_COLORS: Readonly<Record<Scheme, readonly string[]>> = {
  light: channelColors(LIGHT),
  dark: channelColors(DARK),
};
