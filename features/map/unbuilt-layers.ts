import { RADAR_TILES_URL } from '../../foundation/build-settings';
import type { MapLayers } from './map-options';

/** Layers that are still being built: the map neither draws nor offers them. Whoever adds one takes its line out. */
export const UNBUILT_LAYERS: ReadonlySet<keyof MapLayers> = new Set([
  'world',
  // This one is built: it waits for a build that knows where the radar's tiles are.
  ...(RADAR_TILES_URL === '' ? (['radar'] as const) : []),
]);
