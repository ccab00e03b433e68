import { useEffect, useMemo } from 'react';
import type { MapStyle } from '../../native/map-view/api';
import { useSnapshot } from '../../seam/use-snapshot';
import type { Scheme } from '../../ui/theme';
import { basemapSource } from './basemap-source';
import { buildStyle } from './basemap-style';

/** The style that every map of the app draws its ground from. */
export function useBasemapStyle(scheme: Scheme): MapStyle {
  const onlineUrl = useSnapshot(basemapSource.onlineUrl);
  const epoch = useSnapshot(basemapSource.epoch);
  useEffect(() => basemapSource.begin(), []);
  return useMemo(() => buildStyle({ scheme, onlineUrl, regions: [], epoch }), [scheme, onlineUrl, epoch]);
}
