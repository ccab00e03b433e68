import {
  degreesLat,
  degreesLong,
  ecfToLookAngles,
  eciToEcf,
  eciToGeodetic,
  gstime,
  propagate,
  type SatRec,
  twoline2satrec,
} from 'satellite.js';
import { ORBIT_SERVICE_URL } from '../../foundation/build-settings';
import { degrees, fullTurn, type LatLon, radians } from '../../foundation/great-circle';
import { DAY_MS } from '../../foundation/time/durations';
import type { SkyDirection } from './passes/iss-pass';

/** The orbit of the space station as a two-line element set, which holds well for some days around its epoch. */
export interface IssTle {
  readonly name: string;
  readonly line1: string;
  readonly line2: string;
}

/** Where somebody looks from. */
export interface ObserverPlace extends LatLon {
  readonly altitudeM?: number;
}

export interface LookAngles extends SkyDirection {
  readonly rangeKm: number;
}

/** The point of the earth that the station is above. */
export interface IssSubPoint extends LatLon {
  readonly altitudeKm: number;
  readonly at: number;
}

const ISS_NORAD_ID = 25544;
export const ISS_TLE_URL = `${ORBIT_SERVICE_URL}/NORAD/elements/gp.php?CATNR=${ISS_NORAD_ID}&FORMAT=TLE`;

const TLE_LINE_LENGTH = 69;
const JULIAN_DATE_OF_1970 = 2440587.5;

/** Reads an element set with or without a line above it that names the satellite. */
export function parseTle(text: string): IssTle | null {
  const lines = text
    .split('\n')
    .map((line) => line.trimEnd())
    .filter((line) => line !== '');
  const first = lines.findIndex((line) => line.startsWith('1 '));
  const [line1 = '', line2 = ''] = first < 0 ? [] : lines.slice(first);
  if (line1.length !== TLE_LINE_LENGTH || line2.length !== TLE_LINE_LENGTH) return null;
  if (!line2.startsWith('2 ') || line1.slice(2, 7) !== line2.slice(2, 7)) return null;
  return { name: lines[first - 1]?.trim() || 'ISS', line1, line2 };
}

export function tleEpoch(tle: IssTle): number {
  return Math.round((orbitOf(tle).jdsatepoch - JULIAN_DATE_OF_1970) * DAY_MS);
}

/** Where the station stands in the sky over a place; null for a time that the elements say nothing about. */
export function issLookAngles(tle: IssTle, time: number, place: ObserverPlace): LookAngles | null {
  const seen = positionAt(tle, time);
  if (!seen) return null;
  const observer = {
    latitude: radians(place.latitude),
    longitude: radians(place.longitude),
    height: (place.altitudeM ?? 0) / 1000,
  };
  const look = ecfToLookAngles(observer, eciToEcf(seen.position, seen.siderealTime));
  const azimuth = fullTurn(degrees(look.azimuth));
  const elevation = degrees(look.elevation);
  if (!Number.isFinite(azimuth) || !Number.isFinite(elevation)) return null;
  return { azimuth, elevation, rangeKm: look.rangeSat };
}

export function issPosition(tle: IssTle, time: number): IssSubPoint | null {
  const seen = positionAt(tle, time);
  if (!seen) return null;
  const below = eciToGeodetic(seen.position, seen.siderealTime);
  if (!Number.isFinite(below.latitude) || !Number.isFinite(below.longitude)) return null;
  return {
    latitude: degreesLat(below.latitude),
    longitude: degreesLong(below.longitude),
    altitudeKm: below.height,
    at: time,
  };
}

function positionAt(tle: IssTle, time: number) {
  const date = new Date(time);
  const position = propagate(orbitOf(tle), date)?.position;
  return position ? { position, siderealTime: gstime(date) } : null;
}

/** A search asks for thousands of positions of one element set. */
const ORBITS = new WeakMap<IssTle, SatRec>();

function orbitOf(tle: IssTle): SatRec {
  const known = ORBITS.get(tle);
  if (known) return known;
  const orbit = twoline2satrec(tle.line1, tle.line2);
  ORBITS.set(tle, orbit);
  return orbit;
}
