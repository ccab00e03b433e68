/*
 * Tells where sun and moon stand in an observer's sky at a time in milliseconds. Both start from
 * the days since 2000 and compute a position along the ecliptic, which fromEcliptic turns into
 * right ascension and declination and toSky into azimuth and elevation for the place. The helpers
 * at the end let all formulas work in degrees.
 */
import { degrees, fullTurn, type LatLon, radians } from '../../../foundation/great-circle';
import { DAY_MS } from '../../../foundation/time/durations';
import type { SkyDirection } from '../passes/iss-pass';

// The low-precision formulas of the Astronomical Almanac, good to a small part of a degree for some decades around 2000.
// All angles are degrees.

/** Noon on the first of January 2000, in days since 1970. */
const J2000_DAYS = 10_957.5;
const DAYS_A_CENTURY = 36_525;

export function sunLook(time: number, place: LatLon): SkyDirection {
  const days = daysSince2000(time);
  const anomaly = 357.528 + 0.9856003 * days;
  // A steady motion plus two sine terms for the uneven speed on an elliptic orbit. It grows past
  // 360 unreduced, which is harmless as it only goes into sines and cosines.
  const longitude = 280.46 + 0.9856474 * days + 1.915 * sin(anomaly) + 0.02 * sin(2 * anomaly);
  return toSky(fromEcliptic(longitude, 0, days), days, place);
}

/** The moon is near enough that the place on earth matters: its elevation is the one seen from there. */
export function moonLook(time: number, place: LatLon): SkyDirection {
  const days = daysSince2000(time);
  const century = days / DAYS_A_CENTURY;
  const [a, b, c, d] = [
    135 + 477198.87 * century,
    259.3 - 413335.36 * century,
    235.7 + 890534.22 * century,
    269.9 + 954397.74 * century,
  ];
  const longitude =
    218.32 +
    481267.881 * century +
    6.29 * sin(a) -
    1.27 * sin(b) +
    0.66 * sin(c) +
    0.21 * sin(d) -
    0.19 * sin(357.5 + 35999.05 * century) -
    0.11 * sin(186.5 + 966404.03 * century);
  const latitude =
    5.13 * sin(93.3 + 483202.02 * century) +
    0.28 * sin(228.2 + 960400.89 * century) -
    0.28 * sin(318.3 + 6003.15 * century) -
    0.17 * sin(217.6 - 407332.21 * century);
  // In degrees, a little under one on average; it varies with the moon's distance.
  const parallax = 0.9508 + 0.0518 * cos(a) + 0.0095 * cos(b) + 0.0078 * cos(c) + 0.0028 * cos(d);
  return toSky(fromEcliptic(longitude, latitude, days), days, place, parallax);
}

function daysSince2000(time: number): number {
  // Negative before the epoch: midnight at the start of 2000 gives -0.5.
  return time / DAY_MS - J2000_DAYS;
}

interface SkyPosition {
  readonly rightAscension: number;
  readonly declination: number;
}

function fromEcliptic(longitude: number, latitude: number, days: number): SkyPosition {
  const tilt = 23.439 - 4e-7 * days;
  const x = cos(latitude) * cos(longitude);
  const y = cos(tilt) * cos(latitude) * sin(longitude) - sin(tilt) * sin(latitude);
  const z = sin(tilt) * cos(latitude) * sin(longitude) + cos(tilt) * sin(latitude);
  // Rounding can push z a hair beyond 1, where the arcsine would be NaN.
  return { rightAscension: atan2(y, x), declination: degrees(Math.asin(Math.max(-1, Math.min(1, z)))) };
}

function toSky(
  { rightAscension, declination }: SkyPosition,
  days: number,
  { latitude, longitude }: LatLon,
  parallax = 0,
): SkyDirection {
  const century = days / DAYS_A_CENTURY;
  const siderealTime = 280.46061837 + 360.98564736629 * days + 0.000387933 * century ** 2;
  // Zero when the light is due north or south at its highest, growing as it moves west, hence the
  // minus in `east`.
  const hourAngle = siderealTime + longitude - rightAscension;
  const north = cos(latitude) * sin(declination) - sin(latitude) * cos(declination) * cos(hourAngle);
  const east = -cos(declination) * sin(hourAngle);
  const up = sin(latitude) * sin(declination) + cos(latitude) * cos(declination) * cos(hourAngle);
  // The parallax lowers the light: by its full 0.95 degrees or so at the horizon, by about 0.6 at
  // 50 degrees, and not at all overhead. The sun keeps the default of 0. Refraction isn't counted.
  return {
    azimuth: fullTurn(atan2(east, north)),
    elevation: atan2(up - sin(parallax), Math.sqrt(Math.max(0, 1 - up ** 2))),
  };
}

function sin(angle: number): number {
  return Math.sin(radians(angle));
}

function cos(angle: number): number {
  return Math.cos(radians(angle));
}

function atan2(y: number, x: number): number {
  return degrees(Math.atan2(y, x));
}
