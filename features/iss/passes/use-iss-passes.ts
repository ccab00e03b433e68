import { useMemo, useRef } from 'react';
import type { LatLon } from '../../../foundation/great-circle';
import { MINUTE_MS } from '../../../foundation/time/durations';
import type { MessageKey } from '../../../i18n/catalog';
import { useIssTle } from '../use-iss-tle';
import type { IssPass } from './iss-pass';
import { currentIssPasses, passesAhead } from './pass-search';

interface PassSpan {
  readonly days: number;
  /** Degrees that a pass has to reach. */
  readonly floor: number;
  /** How old a search may become before it is made again. */
  readonly renewMs: number;
}

/** The passes over a place from now on, or what is missing to tell them. */
export function useIssPasses(
  here: LatLon | null,
  now: number,
  { days, floor, renewMs }: PassSpan,
): { readonly passes: readonly IssPass[]; readonly missing: MessageKey | null } {
  const { tle } = useIssTle(true);
  const start = useRef(0);
  if (Math.abs(now - start.current) >= renewMs) start.current = now - (now % MINUTE_MS);
  const from = start.current;
  const [latitude, longitude] = [here?.latitude, here?.longitude];
  const found = useMemo(() => {
    if (!tle || latitude === undefined || longitude === undefined) return [];
    return currentIssPasses(tle, { latitude, longitude }, from, days * 24, floor);
  }, [tle, latitude, longitude, from, days, floor]);
  const missing = here ? (tle ? null : 'iss.where.noOrbit') : 'iss.passes.needPosition';
  return { passes: passesAhead(found, now), missing };
}
