import { useEffect } from 'react';
import { useStationLost } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useSnapshot } from '../../seam/use-snapshot';
import type { IssTleState } from './orbit-service';

const ASK_EVERY_MS = 3_600_000;

/** The orbit of the space station, kept new while `active`, also in a window that stays open for weeks. */
export function useIssTle(active: boolean): IssTleState {
  const { iss } = useStation();
  const isLost = useStationLost();
  useEffect(() => {
    if (!active || isLost) return;
    const ask = () => detached('iss.orbit', iss.ensure());
    ask();
    const timer = setInterval(ask, ASK_EVERY_MS);
    return () => clearInterval(timer);
  }, [active, iss, isLost]);
  return useSnapshot(iss.orbit);
}
