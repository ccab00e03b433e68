import { useRef } from 'react';
import { useStation } from '../../engine/use-station';
import { useSnapshotPart } from '../../seam/use-snapshot';
import { useNow } from '../../ui';
import { placeOf } from '../iss/use-iss-here';
import { useIssTle } from '../iss/use-iss-tle';
import { type IssTilePlan, type IssTileState, issPlanStale, planIssTile, plannedPasses } from './iss-tile';

/** The passes of the next day for the ISS tile, kept up while `active`. */
export function useIssPassTile(active: boolean, floor: number): IssTileState {
  const { tle, error } = useIssTle(active);
  const { location } = useStation();
  // A station that moves would draw the board with every step. It is asked for its place when the board is drawn anyway.
  const hasPlace = useSnapshotPart(location.place, hasKnownPlace);
  const now = useNow(active);
  const plan = useRef<IssTilePlan | null>(null);
  const here = hasPlace ? placeOf(location.place.get()) : null;
  if (active && tle && here && issPlanStale(plan.current, tle, here, now)) plan.current = planIssTile(tle, here, now);
  if (plan.current) return { state: 'ready', passes: plannedPasses(plan.current, floor, now), now };
  const state = tle ? (here ? 'waiting' : 'no-position') : error === null ? 'waiting' : 'no-orbit';
  return { state, passes: [], now };
}

function hasKnownPlace(place: Parameters<typeof placeOf>[0]): boolean {
  return placeOf(place) !== null;
}
