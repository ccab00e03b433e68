/*
 * Works out what the sky chart needs for one pass: the track from rise to set, sun and moon at the
 * peak, and a spoken label. Live position, line and compass settings are passed through unchanged.
 */
import { useMemo } from 'react';
import type { LatLon } from '../../../foundation/great-circle';
import { compassPoint } from '../../../foundation/locale/format-measure';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { IssTle } from '../orbit';
import type { IssPass } from '../passes/iss-pass';
import { issPassTrack } from '../passes/pass-search';
import { IssSkyChart, type IssSkyChartProps } from './iss-sky-chart';
import { moonLook, sunLook } from './sun-and-moon';

export interface PassSkyChartProps extends Pick<IssSkyChartProps, 'live' | 'line' | 'compass' | 'onCompass'> {
  readonly tle: IssTle;
  readonly here: LatLon;
  readonly pass: IssPass;
}

/** One pass over the observer's sky, with sun and moon as they stand at its peak. */
export function PassSkyChart({ tle, here: { latitude, longitude }, pass, ...chart }: PassSkyChartProps) {
  const t = useT();
  // Keyed by the coordinates, not by the object that holds them: a new object for the same place
  // keeps the same track, sun and moon, and the memoised layers of the chart aren't drawn again.
  const drawn = useMemo(() => {
    const place = { latitude, longitude };
    return {
      track: issPassTrack(tle, place, pass),
      sun: sunLook(pass.maxAt, place),
      moon: moonLook(pass.maxAt, place),
    };
  }, [tle, latitude, longitude, pass]);
  const [rise, peak, set] = [pass.riseAzimuth, pass.maxAzimuth, pass.setAzimuth].map(compassPoint);
  const elevation = Math.round(pass.maxElevation);
  const label = t('iss.pass.chart.label', { rise: rise!, peak: peak!, set: set!, elevation });
  return <IssSkyChart {...drawn} {...chart} peakAt={pass.maxAt} label={label} />;
}
