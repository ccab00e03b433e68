import { useEffect, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { timeOfDay } from '../../../foundation/time/timing';
import { useNow } from '../../../ui';
import { type BeaconAskView, beaconAskView } from './holder-views';

const REFRESH_MS = 5000;

interface BeaconAsk {
  /** Asks the device that holds the station to beacon. With "nobody" this one has to do it. */
  readonly ask: () => Promise<'asked' | 'holder-no-radio' | 'nobody'>;
  /** Null unless that device was asked. */
  readonly view: BeaconAskView | null;
}

/** Asks the device that holds the station to beacon, and follows what comes of it. */
export function useBeaconAsk(): BeaconAsk {
  const requestHolderBeacon = useEngineValue((engine) => engine.requestHolderBeacon);
  const refreshLease = useEngineValue((engine) => engine.refreshLease);
  const lease = useEngineValue((engine) => engine.lease);
  const [askedAt, setAskedAt] = useState<number | null>(null);
  const view = askedAt === null ? null : beaconAskView(askedAt, lease, timeOfDay());
  const isAwaited = view?.kind === 'asked';
  useNow(isAwaited, 1000);
  // The answer is in that device's next report, which comes with the lease.
  useEffect(() => {
    if (!isAwaited) return;
    const timer = setInterval(() => detached('remote.refreshLease', refreshLease()), REFRESH_MS);
    return () => clearInterval(timer);
  }, [isAwaited, refreshLease]);

  async function ask() {
    const answer = await requestHolderBeacon();
    setAskedAt(answer === 'asked' ? timeOfDay() : null);
    return answer;
  }

  return { ask, view };
}
