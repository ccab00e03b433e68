import { readDecimal, readInteger } from './numbers';
import type { CourseSpeed, Weather } from './packet';
import { trimWireText } from './wire-text';

export const MPH_PER_KNOT = 1852 / 1609.344;

type WeatherField = keyof Weather;

/** What a weather sensor can report; anything else is a broken one. */
const RANGES: Readonly<Record<WeatherField, readonly [number, number]>> = {
  windDirection: [0, 360],
  windSpeed: [0, 250],
  windGust: [0, 250],
  temperature: [-60, 150],
  rainLastHour: [0, 999],
  rainLast24Hours: [0, 999],
  rainSinceMidnight: [0, 999],
  humidity: [1, 100],
  pressure: [8000, 11000],
  luminosity: [0, 2000],
  snowfall: [0, 999],
};

interface LetterField {
  /** Absent for a field that is skipped. */
  readonly field?: WeatherField;
  readonly width: number;
  readonly read: (characters: string) => number | null;
}

const WIND = /^(?:([0-9. ]{3})\/([0-9. ]{3})|c([0-9. ]{3})s([0-9. ]{3}))/;
const FIELD_CHARACTERS = /^[-0-9. ]*$/;
/** Many senders fill the humidity up to three characters, as they do the other fields. */
const WIDE_HUMIDITY = /^h(?:100(?![0-9])|(?:0[0-9]{2}|\.{3})b)/;

const LETTERS: ReadonlyMap<string, LetterField> = new Map<string, LetterField>([
  ['g', { field: 'windGust', width: 3, read: readInteger }],
  ['t', { field: 'temperature', width: 3, read: readInteger }],
  ['r', { field: 'rainLastHour', width: 3, read: readInteger }],
  ['p', { field: 'rainLast24Hours', width: 3, read: readInteger }],
  ['P', { field: 'rainSinceMidnight', width: 3, read: readInteger }],
  ['h', { field: 'humidity', width: 2, read: readHumidity }],
  ['b', { field: 'pressure', width: 5, read: readInteger }],
  ['L', { field: 'luminosity', width: 3, read: readInteger }],
  ['l', { field: 'luminosity', width: 3, read: readHighLuminosity }],
  ['s', { field: 'snowfall', width: 3, read: readDecimal }],
  // A raw rain counter, which means nothing without the station's gauge.
  ['#', { width: 3, read: readInteger }],
]);

/** Reads the weather fields at the start of a text. */
export function parseWeather(text: string): { readonly weather: Weather; readonly rest: string } {
  const weather: Partial<Record<WeatherField, number>> = {};
  const keep = (field: WeatherField | undefined, value: number | null) => {
    // The first value of a field is the sender's; a later one is mostly a comment that looks like a field.
    if (field && value !== null && weather[field] === undefined && isInRange(field, value)) weather[field] = value;
  };

  const wind = WIND.exec(text);
  if (wind) {
    keep('windDirection', readThreeDigits(wind[1] ?? wind[3]));
    keep('windSpeed', readThreeDigits(wind[2] ?? wind[4]));
  }
  let at = wind ? wind[0].length : 0;
  for (let letter = LETTERS.get(text[at]!); letter; letter = LETTERS.get(text[at]!)) {
    const width = letter.field === 'humidity' && WIDE_HUMIDITY.test(text.slice(at, at + 5)) ? 3 : letter.width;
    const characters = text.slice(at + 1, at + 1 + width);
    if (characters.length < width || !FIELD_CHARACTERS.test(characters)) break;
    keep(letter.field, letter.read(characters));
    at += 1 + width;
  }
  return { weather, rest: trimWireText(text.slice(at)) };
}

/** A weather station with a compressed position sends its wind in place of course and speed. */
export function compressedWind(courseSpeed: CourseSpeed | undefined): Weather {
  const direction = courseSpeed?.course;
  const speed = courseSpeed?.speed === undefined ? undefined : courseSpeed.speed * MPH_PER_KNOT;
  return {
    ...(direction !== undefined && isInRange('windDirection', direction) && { windDirection: direction }),
    ...(speed !== undefined && isInRange('windSpeed', speed) && { windSpeed: speed }),
  };
}

function isInRange(field: WeatherField, value: number): boolean {
  const [lowest, highest] = RANGES[field];
  return value >= lowest && value <= highest;
}

function readThreeDigits(characters: string | undefined): number | null {
  return characters !== undefined && /^[0-9]{3}$/.test(characters) ? Number(characters) : null;
}

/** Two digits have no room for 100 percent. */
function readHumidity(characters: string): number | null {
  const value = readInteger(characters);
  return value === 0 ? 100 : value;
}

function readHighLuminosity(characters: string): number | null {
  const value = readInteger(characters);
  return value === null ? null : value + 1000;
}
