/*
 * Works out how faded the stations are drawn, with a clock that moves on once a minute while
 * fading is enabled. A result that equals the last one is dropped for the earlier object, so
 * whoever depends on its identity sees no change.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Station } from '../../../storage';
import { NO_FADES, type StationFades, sameFades, stationFades } from '../../map-drawing/station-fades';

const CLOCK_MS = 60_000;

/** The same map for as long as no opacity changes. */
export function useStationFades(
  stations: readonly Station[],
  enabled: boolean,
  windowMin: number | null,
): StationFades {
  const [now, setNow] = useState(timeOfDay);
  useEffect(() => {
    if (!enabled) return;
    // The clock stands still while fading is disabled, so without this the first minute would
    // count with an old time.
    setNow(timeOfDay());
    const timer = setInterval(() => setNow(timeOfDay()), CLOCK_MS);
    return () => clearInterval(timer);
  }, [enabled]);

  const last = useRef(NO_FADES);
  return useMemo(() => {
    const next = enabled ? stationFades(stations, now, windowMin) : NO_FADES;
    if (!sameFades(last.current, next)) last.current = next;
    return last.current;
  }, [stations, enabled, now, windowMin]);
}
