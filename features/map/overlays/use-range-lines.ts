/*
 * Asks the engine which stations were heard directly within the time window of the view filter,
 * and turns the answer into lines from the given place to the stations on the map. The question is
 * asked at once and then every minute while the lines are on and somebody looks. The answer is
 * kept in state, so the lines can be worked out anew when the stations, the place or the units
 * change, without asking again.
 */
import { useEffect, useMemo, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import type { LatLon } from '../../../foundation/great-circle';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { timeOfDay } from '../../../foundation/time/timing';
import type { FeatureCollection } from '../../../native/map-view/api';
import type { HeardDirect, Station } from '../../../storage';
import { useUnits } from '../../../ui';
import { rangeData, rangeLines } from './rf-range';

const REFRESH_MS = 60_000;
/** How far the look goes back while the filter has no limit: a day. */
const RANGE_OPEN_WINDOW_MIN = 1440;

const NOBODY: readonly HeardDirect[] = [];

interface RangeLinesOptions {
  readonly isOn: boolean;
  readonly looking: boolean;
  /** Where the lines begin. */
  readonly own: LatLon | null;
  readonly stations: readonly Station[];
}

/** Lines to the stations on the map that the radio hears directly; null without any. */
export function useRangeLines({ isOn, looking, own, stations }: RangeLinesOptions): FeatureCollection | null {
  const { distance } = useUnits();
  const heard = useHeardDirect(isOn, looking);
  const ownCallsigns = useEngineValue(({ config }) =>
    [config.callsign, ...config.extraIdentities.map(({ callsign }) => callsign)].map((one) => one.trim().toUpperCase()),
  );
  // Taken apart into numbers, so that a new object with the same coordinates doesn't have the
  // lines worked out again.
  const { latitude = null, longitude = null } = own ?? {};
  return useMemo(() => {
    const from = latitude === null || longitude === null ? null : { latitude, longitude };
    const lines = isOn ? rangeLines(from, stations, heard, new Set(ownCallsigns)) : [];
    return lines.length > 0 ? rangeData(lines, distance) : null;
  }, [isOn, latitude, longitude, stations, heard, ownCallsigns, distance]);
}

function useHeardDirect(isOn: boolean, looking: boolean): readonly HeardDirect[] {
  const heardDirectSince = useEngineValue((engine) => engine.heardDirectSince);
  const windowMin = useEngineValue(({ viewFilter }) => viewFilter.maxAgeMin ?? RANGE_OPEN_WINDOW_MIN);
  const [heard, setHeard] = useState(NOBODY);
  useEffect(() => {
    if (!isOn || !looking) return;
    // An answer that comes after the window has changed or the lines were switched off must not
    // replace a newer one.
    let isWanted = true;
    async function load() {
      // With a filter of 60 minutes this asks for what was heard since an hour ago.
      const found = await heardDirectSince(timeOfDay() - windowMin * MINUTE_MS);
      if (isWanted) setHeard(found);
    }
    // Those known stay until the station answers again.
    const start = () => load().catch(() => undefined);
    void start();
    const timer = setInterval(start, REFRESH_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [isOn, looking, windowMin, heardDirectSince]);
  return heard;
}
