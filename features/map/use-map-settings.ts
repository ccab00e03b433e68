import { useMemo } from 'react';
import type { AppConfig } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { trackSettingChanged } from '../../foundation/analytics';
import { detached } from '../../foundation/detached';
import { ABSENT_LAYERS } from './absent-layers';
import type { MapCanvasProps } from './map-canvas';
import type { MapLayers } from './map-options';

type MapSettings = Pick<
  MapCanvasProps,
  | 'layers'
  | 'lockedLayers'
  | 'onToggleLayer'
  | 'followSource'
  | 'onFollowSourceChange'
  | 'mapAppearance'
  | 'onMapAppearanceChange'
  | 'mapTextSize'
  | 'onMapTextSizeChange'
  | 'mapSymbolSize'
  | 'onMapSymbolSizeChange'
  | 'coverageScope'
  | 'onCoverageScopeChange'
  | 'showSos'
>;

/** How the operator has set up the map, and what changes that. */
export function useMapSettings(): MapSettings {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const { mapLayers, worldEnabled, ...config } = useEngineValue(({ config }) => ({
    mapLayers: config.mapLayers,
    worldEnabled: config.worldEnabled,
    followSource: config.mapFollowSource,
    mapAppearance: config.mapAppearance,
    mapTextSize: config.mapTextSize,
    mapSymbolSize: config.mapSymbolSize,
    coverageScope: config.mapCoverageScope,
    showSos: config.mapSosButton,
  }));
  const lockedLayers = useMemo(
    () => (worldEnabled ? ABSENT_LAYERS : new Set([...ABSENT_LAYERS, 'world' as const])),
    [worldEnabled],
  );
  const layers = useMemo(() => {
    const off = [...lockedLayers].map((layer) => [layer, false] as const);
    return { ...mapLayers, ...Object.fromEntries(off) };
  }, [mapLayers, lockedLayers]);

  const changes = useMemo(() => {
    const save =
      <Key extends keyof AppConfig>(key: Key, place: string, isCounted = false) =>
      (value: AppConfig[Key]) => {
        if (isCounted) trackSettingChanged(key, String(value));
        detached(place, updateConfig({ [key]: value }));
      };
    return {
      onToggleLayer: (layer: keyof MapLayers) =>
        detached(
          'map.layers',
          updateConfig(({ mapLayers }) => ({ mapLayers: { ...mapLayers, [layer]: !mapLayers[layer] } })),
        ),
      onFollowSourceChange: save('mapFollowSource', 'map.followSource'),
      onMapAppearanceChange: save('mapAppearance', 'map.appearance', true),
      onMapTextSizeChange: save('mapTextSize', 'map.textSize', true),
      onMapSymbolSizeChange: save('mapSymbolSize', 'map.symbolSize', true),
      onCoverageScopeChange: save('mapCoverageScope', 'map.coverageScope'),
    };
  }, [updateConfig]);
  return { ...config, ...changes, layers, lockedLayers };
}
