import { distanceKm, type LatLon } from '../../foundation/great-circle';

/** How often a moving station beacons: seldom while parked, often at speed, and at once after a corner. */
export interface SmartBeaconSettings {
  /** At or below this speed the station counts as parked: the slow rate, no beacons on corners. */
  readonly lowSpeedKnots: number;
  readonly highSpeedKnots: number;
  readonly slowRateSeconds: number;
  readonly fastRateSeconds: number;
  /** The least change of heading that counts as a corner. */
  readonly turnMinDegrees: number;
  /** Degrees times ten knots, added to the least change: a slow station wanders more. */
  readonly turnSlope: number;
  readonly minTurnSeconds: number;
}

export const DEFAULT_SMART_BEACON: SmartBeaconSettings = {
  lowSpeedKnots: 4,
  highSpeedKnots: 52,
  slowRateSeconds: 1800,
  fastRateSeconds: 90,
  turnMinDegrees: 28,
  turnSlope: 26,
  minTurnSeconds: 20,
};

/** What is remembered of a profile's last beacon. The caller records it once a beacon really went out. */
export interface BeaconDecision {
  readonly lastBeaconAt: number | null;
  /** The course of the last beacon that had one. */
  readonly lastCourse: number | null;
}

interface BeaconObservation {
  readonly speedKnots: number;
  /** Null where no course counts, for instance while parked. */
  readonly course: number | null;
  readonly now: number;
}

interface BeaconVerdict {
  readonly shouldBeacon: boolean;
  readonly reason: 'first-fix' | 'corner' | 'interval' | 'not-due';
  readonly intervalSeconds: number;
  readonly secondsUntilDue: number;
}

/** Seconds between beacons at a speed. */
export function beaconInterval(speedKnots: number, settings: SmartBeaconSettings = DEFAULT_SMART_BEACON): number {
  const { lowSpeedKnots, highSpeedKnots, slowRateSeconds, fastRateSeconds } = settings;
  if (speedKnots <= lowSpeedKnots) return slowRateSeconds;
  if (speedKnots >= highSpeedKnots) return fastRateSeconds;
  return Math.min(slowRateSeconds, Math.max(fastRateSeconds, (fastRateSeconds * highSpeedKnots) / speedKnots));
}

/** The least change of heading that makes a corner at a speed. */
export function turnThreshold(speedKnots: number, settings: SmartBeaconSettings = DEFAULT_SMART_BEACON): number {
  return speedKnots <= 0 ? 360 : settings.turnMinDegrees + (settings.turnSlope * 10) / speedKnots;
}

/** The smaller angle between two headings. */
export function headingDelta(a: number, b: number): number {
  const turn = (((a - b) % 360) + 360) % 360;
  return turn > 180 ? 360 - turn : turn;
}

export function shouldBeacon(
  decision: BeaconDecision,
  observation: BeaconObservation,
  settings: SmartBeaconSettings = DEFAULT_SMART_BEACON,
): BeaconVerdict {
  const { speedKnots, course, now } = observation;
  const intervalSeconds = beaconInterval(speedKnots, settings);
  const due = (reason: BeaconVerdict['reason']) => ({
    shouldBeacon: true,
    reason,
    intervalSeconds,
    secondsUntilDue: 0,
  });
  if (decision.lastBeaconAt === null) return due('first-fix');

  const elapsedSeconds = (now - decision.lastBeaconAt) / 1000;
  const canTurn = speedKnots > settings.lowSpeedKnots && elapsedSeconds >= settings.minTurnSeconds;
  if (canTurn && course !== null && decision.lastCourse !== null) {
    if (headingDelta(course, decision.lastCourse) >= turnThreshold(speedKnots, settings)) return due('corner');
  }
  if (elapsedSeconds >= intervalSeconds) return due('interval');
  const secondsUntilDue = Math.max(0, intervalSeconds - elapsedSeconds);
  return { shouldBeacon: false, reason: 'not-due', intervalSeconds, secondsUntilDue };
}

/** The rate at a speed, in words for the log. */
export function describeBeaconRate(speedKnots: number, settings?: SmartBeaconSettings): string {
  const seconds = beaconInterval(speedKnots, settings);
  return seconds >= 120 ? `every ${Math.round(seconds / 60)} min` : `every ${Math.round(seconds)}s`;
}

const KNOTS_PER_METRE_PER_SECOND = 1.943844;

export function knotsFromMetresPerSecond(metresPerSecond: number): number {
  return metresPerSecond * KNOTS_PER_METRE_PER_SECOND;
}

export interface TimedPoint extends LatLon {
  readonly at: number;
  readonly accuracyMetres: number | null;
}

const SHORTEST_SECONDS = 2;

/** The speed between two fixes, or null where the movement may be nothing but their error. */
export function speedKnotsBetween(from: TimedPoint, to: TimedPoint, leastMetres = 15): number | null {
  const seconds = (to.at - from.at) / 1000;
  if (!(Number.isFinite(seconds) && seconds >= SHORTEST_SECONDS)) return null;
  const metres = distanceKm(from, to) * 1000;
  const error = (from.accuracyMetres ?? 0) + (to.accuracyMetres ?? 0);
  return metres < Math.max(leastMetres, error) ? null : knotsFromMetresPerSecond(metres / seconds);
}
