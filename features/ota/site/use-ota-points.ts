import { useEffect, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { OTA_FEED_WAITING, OTA_POINTS_MAX_AGE_MS, type OtaPointsFeed } from './points-log';

/** The user's points log from a time on, kept new while `active`. */
export function useOtaPoints(active: boolean, since: number): OtaPointsFeed {
  const { ota } = useStation();
  const callsign = useEngineValue(({ config }) => config.callsign);
  const [feed, setFeed] = useState(OTA_FEED_WAITING);
  useEffect(() => {
    if (!active) return;
    let isWanted = true;
    async function refresh() {
      const kept = await ota.keptOtaPoints(callsign);
      if (!isWanted) return;
      if (kept.state !== 'waiting') setFeed(kept);
      if (kept.state === 'no-call') return;
      const fresh = await ota.refreshOtaPoints(callsign, since);
      if (isWanted) setFeed(fresh);
    }
    // Only a station that has gone doesn't answer; what is on screen then stays.
    const turn = () => void refresh().catch(() => undefined);
    turn();
    const timer = setInterval(turn, OTA_POINTS_MAX_AGE_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [active, ota, callsign, since]);
  return feed;
}
