/*
 * Keeps the trails that `followTrails` reports in state while they are enabled and looked at.
 * Pausing keeps the last ones, disabling empties them.
 */
import { useEffect, useRef, useState } from 'react';
import type { Station } from '../../storage';
import { followTrails, NO_TRAILS, type StationTrails, type TrailSource } from './trails';

interface StationTrailsOptions extends Pick<TrailSource, 'stationTracks' | 'windowMs' | 'origin'> {
  readonly enabled: boolean;
  /** Whether somebody looks at them. They stay as they were until somebody does again. */
  readonly active: boolean;
  readonly stations: readonly Station[];
}

export function useStationTrails({
  enabled,
  active,
  stations,
  stationTracks,
  windowMs,
  origin,
}: StationTrailsOptions): StationTrails {
  const [trails, setTrails] = useState(NO_TRAILS);
  const shown = useRef(stations);
  useEffect(() => {
    shown.current = stations;
  });
  // Set while rendering, so the old trails aren't painted once more; the comparison stops it from
  // repeating.
  if (!enabled && trails !== NO_TRAILS) setTrails(NO_TRAILS);
  useEffect(() => {
    if (!enabled || !active) return;
    // What `followTrails` returns serves as the effect's cleanup. It reads the stations through
    // the ref, so a new list doesn't restart it.
    return followTrails({
      shownStations: () => shown.current,
      stationTracks,
      windowMs,
      origin,
      onTrails: setTrails,
    });
  }, [enabled, active, stationTracks, windowMs, origin]);
  return trails;
}
