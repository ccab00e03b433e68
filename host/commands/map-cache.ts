import { clearMapCache, measureMapCacheBytes } from '../../native/map-cache/index.node';
import { type CommandGroup, forWindows } from '../command';

/** What the station keeps of the map, for the page of the settings that shows and clears it. */
export function mapCacheCommands(): CommandGroup {
  return {
    commands: {
      map_cache_clear: forWindows(clearMapCache),
      map_cache_measure: forWindows(measureMapCacheBytes),
    },
  };
}
