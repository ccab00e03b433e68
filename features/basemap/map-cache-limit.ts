import { useEffect } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { isDesktop } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { applyMapCacheSize } from '../../native/map-cache';

/** The host draws no maps, so each of its windows keeps the station's limit itself. */
export function MapCacheLimit(): null {
  const megabytes = useEngineValue(({ config }) => config.mapCacheMb);
  useEffect(() => {
    if (isDesktop()) detached('map.cacheSize', applyMapCacheSize(megabytes));
  }, [megabytes]);
  return null;
}
