import { HAS_BACK_END, RADAR_TILES_URL } from '../../foundation/build-settings';
import type { MapLayers } from '../map-drawing/map-options';

/** Layers that the map neither draws nor offers, since the build doesn't know where they come from. */
export const ABSENT_LAYERS: ReadonlySet<keyof MapLayers> = new Set([
  ...(HAS_BACK_END ? [] : (['world'] as const)),
  ...(RADAR_TILES_URL === '' ? (['radar'] as const) : []),
]);
