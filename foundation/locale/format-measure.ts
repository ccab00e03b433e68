/*
 * Turns the station's internal measures into texts and numbers in the user's units, and bearings
 * into translated compass points. A caller picks one of four ready-made unit sets and formats
 * through it; the knots variants are copies of the two base sets with the speed members replaced.
 * Unit symbols and digit grouping are the same in every language.
 */
import { bearingDegrees, fullTurn, type LatLon } from '../great-circle';
import { t } from './language';

export type UnitSystem = 'metric' | 'imperial';

/**
 * How one user sees measures. Inside, the station counts in kilometres, metres of altitude, knots, degrees Fahrenheit,
 * miles per hour of wind and inches of rain.
 */
export interface UnitSet {
  readonly system: UnitSystem;
  readonly distanceUnit: string;
  distance(km: number, options?: { readonly whole?: boolean }): string;
  /** Two digits that matter and no more: "120 km". */
  distanceApprox(km: number): string;
  altitude(metres: number): string;

  readonly speedUnit: string;
  speed(knots: number): string;
  speedValue(knots: number): number;
  /**
   * Undoes speedValue of the same set: in km/h, 18.52 becomes 10 knots.
   */
  knotsFromSpeed(shown: number): number;

  readonly temperatureUnit: string;
  temperature(fahrenheit: number): string;
  temperatureValue(fahrenheit: number): number;

  readonly windUnit: string;
  wind(mph: number): string;
  windValue(mph: number): number;

  readonly rainUnit: string;
  rainValue(inches: number): number;
}

export const MILES_PER_KM = 0.621371;
export const KMH_PER_KNOT = 1.852;
export const KM_PER_MILE = 1.609344;
const MPH_PER_KNOT = 1.15078;

const metric: UnitSet = {
  system: 'metric',
  distanceUnit: 'km',
  distance: (km, options) => `${groupedNumber(km, options?.whole ? 0 : 1)} km`,
  distanceApprox: (km) => `${approximate(km)} km`,
  // -0.4 rounds to -0, which a template prints as plain 0.
  altitude: (metres) => `${Math.round(metres)} m`,
  speedUnit: 'km/h',
  speed: (knots) => `${Math.round(knots * KMH_PER_KNOT)} km/h`,
  speedValue: (knots) => knots * KMH_PER_KNOT,
  knotsFromSpeed: (shown) => shown / KMH_PER_KNOT,
  temperatureUnit: '°C',
  temperature: (fahrenheit) => `${Math.round(celsius(fahrenheit))}°C`,
  temperatureValue: celsius,
  windUnit: 'km/h',
  wind: (mph) => `${Math.round(mph * KM_PER_MILE)} km/h`,
  windValue: (mph) => mph * KM_PER_MILE,
  rainUnit: 'mm',
  rainValue: (inches) => inches * 25.4,
};

const imperial: UnitSet = {
  system: 'imperial',
  distanceUnit: 'mi',
  distance: (km, options) => `${groupedNumber(km * MILES_PER_KM, options?.whole ? 0 : 1)} mi`,
  distanceApprox: (km) => `${approximate(km * MILES_PER_KM)} mi`,
  altitude: (metres) => `${Math.round(metres * 3.280839895013123)} ft`,
  speedUnit: 'mph',
  speed: (knots) => `${Math.round(knots * MPH_PER_KNOT)} mph`,
  speedValue: (knots) => knots * MPH_PER_KNOT,
  knotsFromSpeed: (shown) => shown / MPH_PER_KNOT,
  temperatureUnit: '°F',
  temperature: (fahrenheit) => `${Math.round(fahrenheit)}°F`,
  temperatureValue: (fahrenheit) => fahrenheit,
  windUnit: 'mph',
  wind: (mph) => `${Math.round(mph)} mph`,
  windValue: (mph) => mph,
  rainUnit: 'in',
  rainValue: (inches) => inches,
};

/**
 * Spread last over a base set so that these members win; wind isn't among them and keeps km/h or
 * mph.
 */
const inKnots = {
  speedUnit: 'kn',
  speed: (knots: number) => `${Math.round(knots)} kn`,
  speedValue: (knots: number) => knots,
  knotsFromSpeed: (shown: number) => shown,
};

const metricInKnots: UnitSet = { ...metric, ...inKnots };
const imperialInKnots: UnitSet = { ...imperial, ...inKnots };

/** Sets keep their identity, so a screen redraws only when the choice changes. */
export function unitsFor(system: string, speedUnit = 'auto'): UnitSet {
  // Whatever isn't 'metric' counts as imperial, and whatever isn't 'knots' leaves the system's own
  // speed unit.
  if (system === 'metric') return speedUnit === 'knots' ? metricInKnots : metric;
  return speedUnit === 'knots' ? imperialInKnots : imperial;
}

/** What a new user in this region is used to. */
export function unitSystemForRegion(region: string | null | undefined): UnitSystem {
  // A missing or blank region becomes the empty string, which is in the imperial list.
  return ['', 'US', 'LR', 'MM'].includes((region ?? '').trim().toUpperCase()) ? 'imperial' : 'metric';
}

const COMPASS = [
  'compass.n',
  'compass.ne',
  'compass.e',
  'compass.se',
  'compass.s',
  'compass.sw',
  'compass.w',
  'compass.nw',
] as const;

/** The nearest of the eight compass points, in the user's language. */
export function compassPoint(degrees: number): string {
  // 350 / 45 rounds to 8, and the remainder brings that back to 0, north. NaN finds no entry and
  // falls back to north.
  return t(COMPASS[Math.round(fullTurn(degrees) / 45) % 8] ?? 'compass.n');
}

export function bearingLabel(a: LatLon, b: LatLon): string {
  return compassPoint(bearingDegrees(a, b));
}

/** A distance and a direction as one text: "12.4 km NE". */
export function rangeLabel(distance: string, bearing: string): string {
  return t('compass.range', { distance, bearing });
}

/** "1,234,567.89": the same in every language, like the frequencies and coordinates around it. */
export function groupedNumber(value: number, decimals: number): string {
  // The sign is put back at the end, judged by the rounded digits: -0.04 with one decimal gives
  // 0.0, not -0.0.
  const digits = Math.abs(value).toFixed(decimals);
  const [whole = '', fraction] = digits.split('.');
  // A comma goes wherever the digits still to come are a multiple of three, but never in front:
  // 1234567 becomes 1,234,567.
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',');
  const sign = value < 0 && Number(digits) !== 0 ? '-' : '';
  return sign + grouped + (fraction === undefined ? '' : `.${fraction}`);
}

function approximate(value: number): string {
  if (!Number.isFinite(value) || value <= 0) return '0';
  // The step is the place value of the second digit: 123.4 has step 10 and gives 120, 15678 has
  // step 1000 and gives 16000.
  const step = 10 ** (Math.floor(Math.log10(value)) - 1);
  const rounded = Math.round(value / step) * step;
  return rounded < 1 ? rounded.toFixed(1) : rounded.toFixed(0);
}

function celsius(fahrenheit: number): number {
  return ((fahrenheit - 32) * 5) / 9;
}
