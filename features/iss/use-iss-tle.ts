import { useEffect } from 'react';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useSnapshot } from '../../seam/use-snapshot';
import type { IssTleState } from './orbit-service';

/** The orbit of the space station, kept new while `active`. */
export function useIssTle(active: boolean): IssTleState {
  const { iss } = useStation();
  useEffect(() => {
    if (active) detached('iss.orbit', iss.ensure());
  }, [active, iss]);
  return useSnapshot(iss.orbit);
}
