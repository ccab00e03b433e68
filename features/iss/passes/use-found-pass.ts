import { useMemo } from 'react';
import type { LatLon } from '../../../foundation/great-circle';
import type { IssTle } from '../orbit';
import type { IssPass } from './iss-pass';
import { findIssPass } from './pass-search';

/** Some hundred metres: small moves of the station needn't have its pass looked for again. */
export function roundedPlace(here: LatLon | null): LatLon | null {
  return here && { latitude: Number(here.latitude.toFixed(3)), longitude: Number(here.longitude.toFixed(3)) };
}

/** The pass that rises at a time, as addresses tell it. */
export function useFoundPass(tle: IssTle | null, here: LatLon | null, rise: string): IssPass | null {
  const [latitude, longitude] = [here?.latitude, here?.longitude];
  return useMemo(() => {
    const riseAt = rise.trim() === '' ? Number.NaN : Number(rise);
    if (!tle || latitude === undefined || longitude === undefined || !Number.isFinite(riseAt)) return null;
    return findIssPass(tle, { latitude, longitude }, riseAt);
  }, [tle, latitude, longitude, rise]);
}
