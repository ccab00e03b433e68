import { useEffect, useState } from 'react';
import { followCompass } from './compass';

/** Where the top of the device points, in whole degrees; null while nobody knows. */
export function useCompassHeading(enabled: boolean): number | null {
  const [heading, setHeading] = useState<number | null>(null);
  useEffect(() => {
    if (!enabled) return;
    const ended = new AbortController();
    void followCompass(setHeading, ended.signal);
    return () => {
      ended.abort();
      setHeading(null);
    };
  }, [enabled]);
  return heading;
}
