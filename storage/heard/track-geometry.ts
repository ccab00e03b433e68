import { halfTurn, radians } from '../../foundation/great-circle';
import type { TrackPoint } from './station-store';

type Place = Pick<TrackPoint, 'latitude' | 'longitude'>;

const METRES_PER_DEGREE = 111_320;
const METRES_PER_SECOND_PER_KNOT = 0.514444;

/** 0.02 nautical miles: about what a position on the air is rounded to. */
const MOVEMENT_METRES = 37.04;

/** How far off a position can be whose last 0 to 4 digits were left out. */
const AMBIGUITY_METRES = [0, 185, 1852, 18_520, 111_120] as const;

/** Faster than any station that carries a radio; a higher speed was misread. */
const MAX_REPORTED_KNOTS = 999;

export function hasMoved(points: readonly Place[]): boolean {
  if (points.length < 2) return false;
  let south = Number.POSITIVE_INFINITY;
  let north = Number.NEGATIVE_INFINITY;
  let west = Number.POSITIVE_INFINITY;
  let east = Number.NEGATIVE_INFINITY;
  for (const { latitude, longitude } of points) {
    south = Math.min(south, latitude);
    north = Math.max(north, latitude);
    west = Math.min(west, longitude);
    east = Math.max(east, longitude);
  }
  const { height, width } = offsets({ latitude: south, longitude: west }, { latitude: north, longitude: east });
  return Math.max(height, width) > MOVEMENT_METRES;
}

interface SegmentOptions {
  /** Below this speed in knots a track is never broken. */
  readonly floorKnots?: number;
  /** How many times its top reported speed a station may seem to go. */
  readonly tolerance?: number;
  readonly minBreakMetres?: number;
}

/** Cuts a track where the station can't have gone from one point to the next, as when two use the same callsign. */
export function segmentTrack(points: readonly TrackPoint[], options: SegmentOptions = {}): readonly TrackPoint[][] {
  const { floorKnots = 200, tolerance = 4, minBreakMetres = 2000 } = options;
  const speeds = points.map((point) => point.speed ?? 0).filter((knots) => knots > 0 && knots <= MAX_REPORTED_KNOTS);
  const limit = Math.max(floorKnots, speeds.reduce((top, knots) => Math.max(top, knots), 0) * tolerance);

  const segments: TrackPoint[][] = [];
  let previous: TrackPoint | undefined;
  for (const point of points) {
    const breaks = !previous || (isFarFrom(previous, point, minBreakMetres) && impliedKnots(previous, point) > limit);
    if (breaks) segments.push([point]);
    else segments.at(-1)!.push(point);
    previous = point;
  }
  return segments;
}

/** At most `max` of the points, spread evenly, with the first and the last. */
export function thinned<T>(points: readonly T[], max: number): readonly T[] {
  if (points.length <= max || max < 2) return points;
  const step = (points.length - 1) / (max - 1);
  return Array.from({ length: max }, (_, index) => points[Math.round(index * step)]!);
}

function isFarFrom(from: TrackPoint, to: TrackPoint, minMetres: number): boolean {
  return trackMetres(from, to) > Math.max(minMetres, ambiguityMetres(from) + ambiguityMetres(to));
}

function impliedKnots(from: TrackPoint, to: TrackPoint): number {
  const ms = from.reportedAt !== null && to.reportedAt !== null ? to.reportedAt - from.reportedAt : to.at - from.at;
  return ms > 0 ? trackMetres(from, to) / (ms / 1000) / METRES_PER_SECOND_PER_KNOT : Number.POSITIVE_INFINITY;
}

function ambiguityMetres(point: TrackPoint): number {
  const level = Math.min(Math.max(Math.trunc(point.ambiguity ?? 0), 0), AMBIGUITY_METRES.length - 1);
  return AMBIGUITY_METRES[level]!;
}

/** Along a flat earth: good enough, and quick, between two points of a track. */
export function trackMetres(from: Place, to: Place): number {
  const { height, width } = offsets(from, to);
  return Math.hypot(height, width);
}

function offsets(from: Place, to: Place): { readonly height: number; readonly width: number } {
  const middle = radians((from.latitude + to.latitude) / 2);
  return {
    height: (to.latitude - from.latitude) * METRES_PER_DEGREE,
    width: Math.abs(halfTurn(to.longitude - from.longitude)) * METRES_PER_DEGREE * Math.cos(middle),
  };
}
