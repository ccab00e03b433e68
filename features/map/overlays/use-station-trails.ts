/*
 * Keeps the trails of the stations in state while a follower, started once they are enabled and
 * looked at, hands in new ones. The follower reads the stations and the view through a ref, so
 * news of either doesn't start it again.
 */
import { useEffect, useRef, useState } from 'react';
import type { Station } from '../../../storage';
import type { SettledView } from '../../map-drawing/map-camera';
import {
  type FollowedTrails,
  followTrails,
  NO_TRAILS,
  type StationTrails,
  type TrailSource,
} from '../../map-drawing/trails';

interface StationTrailsOptions extends Pick<TrailSource, 'stationTracks' | 'windowMs' | 'origin'> {
  readonly enabled: boolean;
  /** Whether somebody looks at them. They stay as they were until somebody does again. */
  readonly active: boolean;
  readonly stations: readonly Station[];
  /** Where the map looks. Without it the trails of all stations are shown. */
  readonly view?: SettledView | null;
}

export function useStationTrails({
  enabled,
  active,
  stations,
  view = null,
  stationTracks,
  windowMs,
  origin,
}: StationTrailsOptions): StationTrails {
  const [trails, setTrails] = useState(NO_TRAILS);
  const shown = useRef({ stations, view });
  useEffect(() => {
    shown.current = { stations, view };
  });
  const followed = useRef<FollowedTrails | null>(null);
  // Cleared while rendering, so the old trails aren't shown once more; the comparison keeps this
  // from repeating without end.
  if (!enabled && trails !== NO_TRAILS) setTrails(NO_TRAILS);
  useEffect(() => {
    if (!enabled || !active) return;
    const following = followTrails({
      shownStations: () => shown.current.stations,
      view: () => shown.current.view,
      stationTracks,
      windowMs,
      origin,
      onTrails: setTrails,
    });
    followed.current = following;
    return () => {
      followed.current = null;
      following.stop();
    };
  }, [enabled, active, stationTracks, windowMs, origin]);
  // It has to come after the effects above: by then the ref holds the new view and the follower
  // exists.
  useEffect(() => {
    if (view) followed.current?.look();
  }, [view]);
  return trails;
}
