import { segmentTrack, type TrackPoint } from '../../../storage';
import { trackMetres } from '../../../storage/heard/track-geometry';

/** What a station's track amounts to. */
export interface TrackSummary {
  readonly pointCount: number;
  readonly segmentCount: number;
  readonly firstAt: number | null;
  readonly lastAt: number | null;
  readonly metres: number;
}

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
    metres += trackMetres(segment[index - 1]!, segment[index]!);
  }
  return metres;
}
