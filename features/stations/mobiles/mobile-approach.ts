import { DEFAULT_RANGE_KM } from '../../../config/app-config';
import { fullTurn, halfTurn, type LatLon } from '../../../foundation/great-circle';
import { KMH_PER_KNOT } from '../../../foundation/locale/format-measure';
import { HOUR_MS } from '../../../foundation/time/durations';
import { type FilterRange, ownFilterRange } from '../../../links/aprs-is/aprs-is-filter';
import type { Station } from '../../../storage';
import { type ParsedFrequency, parseFrequency } from './parse-frequency';

/** Which moving stations are close enough to call, or soon will be. Distances are those on a flat sheet around us. */

/** The last position of a station tells for this long where it is now. */
export const MAX_POSITION_AGE_MS = 720_000;
const MOVING_MIN_KNOTS = 5;
const DEFAULT_HORIZON_MS = 600_000;

export const MIN_RANGE_KM = 0.8;
export const MAX_RANGE_KM = 322;

/** A mobile station that is, or soon will be, within range. */
export interface MobileApproach {
  readonly callsign: string;
  readonly kind: 'inRange' | 'closing';
  readonly distanceKm: number;
  readonly bearing: number;
  readonly closestKm: number;
  readonly closestInMs: number | null;
  readonly enteringInMs: number | null;
  readonly frequency: ParsedFrequency | null;
  readonly speedKnots: number;
  readonly course: number;
}

export interface MobileAlertPrefs {
  readonly rangeKm: number;
  /** How far ahead of its arrival a station is announced. */
  readonly horizonMs: number;
  readonly frequencyFilter: 'any' | 'withFrequency';
}

export const DEFAULT_MOBILE_ALERT_PREFS: MobileAlertPrefs = {
  rangeKm: DEFAULT_RANGE_KM,
  horizonMs: DEFAULT_HORIZON_MS,
  frequencyFilter: 'any',
};

/** The servers send what is this much further away than the alerts reach, so that nobody turns up unheard of. */
const FILTER_MARGIN_KM = 60;
const MAX_FILTER_KM = 250;

const KM_PER_DEGREE = 111.195;

export function isUsableRange(km: number): boolean {
  return km >= MIN_RANGE_KM && km <= MAX_RANGE_KM;
}

/** Where and how far around itself a station asks the servers for others. */
export function isFilterRange(own: LatLon, { rangeKm }: MobileAlertPrefs): FilterRange {
  return ownFilterRange(own, Math.min(rangeKm + FILTER_MARGIN_KM, MAX_FILTER_KM));
}

/** What a station tells of itself that matters here. */
export type MobileCandidate = Pick<
  Station,
  'callsign' | 'latitude' | 'longitude' | 'course' | 'speed' | 'lastPositionAt' | 'comment' | 'status'
>;

interface Movement {
  readonly course: number | null;
  readonly speedKnots: number | null;
}

export interface OwnReference extends LatLon, Movement {}

/** To the east and to the north, in kilometres or in kilometres an hour. */
interface Vector {
  readonly east: number;
  readonly north: number;
}

/** Where a station is if it went on as it said; null when that was too long ago. */
export function deadReckon(candidate: MobileCandidate, now: number): LatLon | null {
  const { latitude, longitude, course, speed, lastPositionAt } = candidate;
  if (latitude === null || longitude === null || lastPositionAt === null) return null;
  const age = now - lastPositionAt;
  // A clock that was ahead has left reports that are still to come.
  if (Math.abs(age) > MAX_POSITION_AGE_MS) return null;
  const { east, north } = velocity({ course, speedKnots: speed });
  const hours = Math.max(0, age) / HOUR_MS;
  return {
    latitude: latitude + (north * hours) / KM_PER_DEGREE,
    longitude: longitude + (east * hours) / (KM_PER_DEGREE * cosine(latitude)),
  };
}

/** Null for a station that isn't moving, or won't come within range in time. */
export function assessApproach(
  own: OwnReference,
  candidate: MobileCandidate,
  prefs: MobileAlertPrefs,
  now: number,
): MobileApproach | null {
  const { callsign, course, speed, comment, status } = candidate;
  if (speed === null || speed < MOVING_MIN_KNOTS) return null;
  const place = deadReckon(candidate, now);
  if (!place) return null;
  const frequency = parseFrequency(comment, status);
  if (prefs.frequencyFilter === 'withFrequency' && !frequency) return null;

  const offset: Vector = {
    east: halfTurn(place.longitude - own.longitude) * KM_PER_DEGREE * cosine(own.latitude),
    north: (place.latitude - own.latitude) * KM_PER_DEGREE,
  };
  const distanceKm = Math.hypot(offset.east, offset.north);
  const encounter = meet(offset, relative(velocity({ course, speedKnots: speed }), velocity(own)), prefs);
  if (!encounter) return null;
  return {
    callsign,
    distanceKm,
    bearing: fullTurn((Math.atan2(offset.east, offset.north) * 180) / Math.PI),
    frequency,
    speedKnots: speed,
    course: course ?? 0,
    ...encounter,
  };
}

type Encounter = Pick<MobileApproach, 'kind' | 'closestKm' | 'closestInMs' | 'enteringInMs'>;

/** How somebody passes who is at that offset and moves like this, both as seen from us. */
function meet(offset: Vector, motion: Vector, { rangeKm, horizonMs }: MobileAlertPrefs): Encounter | null {
  const distance = Math.hypot(offset.east, offset.north);
  const isInside = distance <= rangeKm;
  const squaredSpeed = dot(motion, motion);
  const closestIn = squaredSpeed === 0 ? 0 : -dot(offset, motion) / squaredSpeed;
  const isConverging = closestIn > 0;
  const closestKm = isConverging
    ? Math.hypot(offset.east + motion.east * closestIn, offset.north + motion.north * closestIn)
    : distance;
  const closestInMs = isConverging ? closestIn * HOUR_MS : null;
  if (isInside) return { kind: 'inRange', closestKm, closestInMs, enteringInMs: null };
  if (!isConverging || closestKm > rangeKm) return null;

  // The way to the closest point, less what of it lies within the range.
  const within = Math.sqrt((rangeKm ** 2 - closestKm ** 2) / squaredSpeed);
  const enteringInMs = (closestIn - within) * HOUR_MS;
  return enteringInMs > horizonMs ? null : { kind: 'closing', closestKm, closestInMs, enteringInMs };
}

function velocity({ course, speedKnots }: Movement): Vector {
  if (course === null || speedKnots === null || speedKnots <= 0) return { east: 0, north: 0 };
  const direction = (course * Math.PI) / 180;
  const speed = speedKnots * KMH_PER_KNOT;
  return { east: speed * Math.sin(direction), north: speed * Math.cos(direction) };
}

function relative(theirs: Vector, ours: Vector): Vector {
  return { east: theirs.east - ours.east, north: theirs.north - ours.north };
}

function dot(a: Vector, b: Vector): number {
  return a.east * b.east + a.north * b.north;
}

function cosine(degrees: number): number {
  return Math.cos((degrees * Math.PI) / 180);
}
