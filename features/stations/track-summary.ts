import { segmentTrack, type TrackPoint } from '../../storage';

/** What a station's track amounts to. */
export interface TrackSummary {
  readonly pointCount: number;
  readonly segmentCount: number;
  readonly firstAt: number | null;
  readonly lastAt: number | null;
  readonly metres: number;
}

const METRES_PER_DEGREE = 111_320;

/** Counts and measures a track, the oldest point first. Where it is broken the station can't have gone straight on. */
export function summariseTrack(points: readonly TrackPoint[]): TrackSummary {
  const segments = segmentTrack(points);
  return {
    pointCount: points.length,
    segmentCount: segments.length,
    firstAt: points[0]?.at ?? null,
    lastAt: points.at(-1)?.at ?? null,
    metres: segments.reduce((metres, segment) => metres + lengthOf(segment), 0),
  };
}

function lengthOf(segment: readonly TrackPoint[]): number {
  let metres = 0;
  for (let index = 1; index < segment.length; index++) {
    const [from, to] = [segment[index - 1]!, segment[index]!];
    const middle = ((from.latitude + to.latitude) / 2) * (Math.PI / 180);
    const north = to.latitude - from.latitude;
    metres += METRES_PER_DEGREE * Math.hypot(north, (to.longitude - from.longitude) * Math.cos(middle));
  }
  return metres;
}
