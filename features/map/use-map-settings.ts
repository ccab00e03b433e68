import { useMemo } from 'react';
import type { AppConfig } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { trackSettingChanged } from '../../foundation/reports/analytics';
import type { MapLayers } from '../map-drawing/map-options';
import { ABSENT_LAYERS } from './absent-layers';

interface MapLayerSettings {
  readonly layers: MapLayers;
  /** They are off, and nobody can switch them on here. */
  readonly lockedLayers: ReadonlySet<keyof MapLayers>;
}

/** Which layers the map shows. */
export function useMapLayers(): MapLayerSettings {
  const { mapLayers, worldEnabled } = useEngineValue(({ config }) => ({
    mapLayers: config.mapLayers,
    worldEnabled: config.worldEnabled,
  }));
  return useMemo(() => {
    const lockedLayers = worldEnabled ? ABSENT_LAYERS : new Set([...ABSENT_LAYERS, 'world' as const]);
    const off = [...lockedLayers].map((layer) => [layer, false] as const);
    return { layers: { ...mapLayers, ...Object.fromEntries(off) }, lockedLayers };
  }, [mapLayers, worldEnabled]);
}

/** The settings of the layer panel, with the names that a report has for a failure to store them. */
const STORED_BY = {
  mapFollowSource: 'map.followSource',
  mapAppearance: 'map.appearance',
  mapTextSize: 'map.textSize',
  mapSymbolSize: 'map.symbolSize',
  mapCoverageScope: 'map.coverageScope',
} as const satisfies Partial<Record<keyof AppConfig, string>>;

/** What the usage statistics count. */
const COUNTED: ReadonlySet<keyof AppConfig> = new Set(['mapAppearance', 'mapTextSize', 'mapSymbolSize']);

/** What changes how the operator has set up the map. */
export function useMapChanges() {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return {
    toggleLayer(layer: keyof MapLayers) {
      const toggled = updateConfig(({ mapLayers }) => ({ mapLayers: { ...mapLayers, [layer]: !mapLayers[layer] } }));
      detached('map.layers', toggled);
    },
    save<Key extends keyof typeof STORED_BY>(key: Key, value: AppConfig[Key]) {
      if (COUNTED.has(key)) trackSettingChanged(key, String(value));
      detached(STORED_BY[key], updateConfig({ [key]: value }));
    },
  };
}
