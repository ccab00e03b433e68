/*
 * Joins the online source and the stored regions into one map style, which is built again when
 * either of them changes.
 */
import { useEffect, useMemo } from 'react';
import { useAsked, useStation } from '../../engine/use-station';
import type { MapStyle } from '../../native/map-view/api';
import { townTiles } from '../../native/place-finder';
import { useSnapshot } from '../../seam/use-snapshot';
import type { Scheme } from '../../ui/theme';
import { basemapSource } from './basemap-source';
import { buildStyle } from './basemap-style';

/** The style that every map of the app draws its ground from. */
export function useBasemapStyle(scheme: Scheme): MapStyle {
  const { stored, listRegions } = useStation().mapRegions;
  const onlineUrl = useSnapshot(basemapSource.onlineUrl);
  const epoch = useSnapshot(basemapSource.epoch);
  const regions = useSnapshot(stored);
  useEffect(() => basemapSource.begin(), []);
  useAsked('basemap.regions', listRegions);
  // Keeps the same style object between renders. The empty list for unlisted regions is made
  // inside, as a new one outside would defeat this.
  return useMemo(
    () => buildStyle({ scheme, onlineUrl, regions: regions ?? [], townTiles, epoch }),
    [scheme, onlineUrl, regions, epoch],
  );
}
