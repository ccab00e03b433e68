import type { AppConfig } from '../../config/app-config';
import type { FeatureCollection, MapStyle, StyleLayer } from '../../native/map-view/api';
import { NO_FEATURES } from '../map-drawing/geojson';

export function carScheme(setting: AppConfig['carAppearance'], darkMode: boolean): 'light' | 'dark' {
  if (setting !== 'auto') return setting;
  return darkMode ? 'dark' : 'light';
}

/** The car draws one style that holds everything: the basemap with the station's own layers and their data over it. */
export function composeCarStyle(
  { glyphs, sprite, sources, layers, above }: MapStyle,
  data: Readonly<Record<string, FeatureCollection>>,
  overlay: readonly StyleLayer[],
) {
  const all = { ...sources };
  for (const { source } of overlay) {
    if (source === undefined || Object.hasOwn(all, source)) continue;
    all[source] = { type: 'geojson', data: data[source] ?? NO_FEATURES };
  }
  return { version: 8, glyphs, sprite, sources: all, layers: [...layers, ...overlay, ...above] };
}
