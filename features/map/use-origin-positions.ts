/*
 * Polls for where one origin last placed the listed stations. While `looking` holds and the filter
 * names a single origin, an effect asks `stationPositions` at once and again every
 * `TRAIL_REFRESH_MS`, and the answer is kept together with the origin it was asked for. Callers
 * get null for 'all', and an empty map until the current origin has its answer.
 */
import { useEffect, useRef, useState } from 'react';
import type { AppEngine } from '../../engine/app-engine';
import type { ViewFilter } from '../../engine/view-filter';
import { detached } from '../../foundation/detached';
import { MINUTE_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';
import type { Station, TrackPoint } from '../../storage';
import { TRAIL_REFRESH_MS } from '../map-drawing/trails';
import type { OriginPositions } from './shown-stations';

/** How far the look goes back while the filter has no limit: 7 days. */
const OPEN_WINDOW_MS = 604_800_000;

const NONE_YET: ReadonlyMap<string, TrackPoint> = new Map();

interface OriginPositionsOptions {
  readonly looking: boolean;
  readonly stations: readonly Station[];
  readonly stationPositions: AppEngine['stationPositions'];
  readonly filter: Pick<ViewFilter, 'origin' | 'maxAgeMin'>;
}

/** Where the radio, or the internet, last placed each station, while the filter asks for only one of them. */
export function useOriginPositions({
  looking,
  stations,
  stationPositions,
  filter: { origin, maxAgeMin },
}: OriginPositionsOptions): OriginPositions {
  const [found, setFound] = useState({ origin, positions: NONE_YET });
  const heard = useRef(stations);
  // Without dependencies it runs after every render, so each load reads the newest list, yet a new
  // list doesn't restart the timer.
  useEffect(() => {
    heard.current = stations;
  });
  useEffect(() => {
    if (!looking || origin === 'all') return;
    let isWanted = true;
    async function load() {
      // With `maxAgeMin` 30 the look starts 30 minutes back, with null 7 days back.
      const since = timeOfDay() - (maxAgeMin === null ? OPEN_WINDOW_MS : maxAgeMin * MINUTE_MS);
      const callsigns = heard.current.map(({ callsign }) => callsign);
      const positions = await stationPositions(callsigns, origin, since);
      // An answer that arrives after the cleanup belongs to an earlier filter and is dropped.
      if (isWanted) setFound({ origin, positions });
    }
    const start = () => detached('map.originPositions', load());
    start();
    const timer = setInterval(start, TRAIL_REFRESH_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [looking, origin, maxAgeMin, stationPositions]);
  if (origin === 'all') return null;
  // After a change of origin the old positions are withheld at once.
  return found.origin === origin ? found.positions : NONE_YET;
}
