import { useCallback, useRef, useState } from 'react';
import { useAsked } from '../../engine/use-station';
import { asError } from '../../foundation/as-error';

export interface Listing<T> {
  /** The last list that came; null before the first. */
  readonly found: T | null;
  /** Why the last reading failed, or null. */
  readonly error: string | null;
  readonly reread: () => Promise<void>;
}

/** What hangs on the station's machine, read when the component is shown and again on request. */
export function useListing<T>(read: () => Promise<T>): Listing<T> {
  const [listing, setListing] = useState<Omit<Listing<T>, 'reread'>>({ found: null, error: null });
  const readings = useRef(0);
  const reread = useCallback(async () => {
    const reading = ++readings.current;
    const change = await read().then(
      (found) => ({ found, error: null }),
      (error: unknown) => ({ error: asError(error).message }),
    );
    // A later reading may have answered first.
    if (reading === readings.current) setListing((before) => ({ ...before, ...change }));
  }, [read]);
  useAsked('radio.listing', reread);
  return { ...listing, reread };
}
