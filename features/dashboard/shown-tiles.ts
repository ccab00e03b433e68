import { UNBUILT_PLACES } from '../../ui/navigation/unbuilt';
import { isOtaTile, type TileId } from './tile-specs';

/** Tiles of features that are still being built stay in a stored arrangement, but nothing shows or offers them. */
export function isShownTile(id: TileId): boolean {
  return !(isOtaTile(id) && UNBUILT_PLACES.has('ota'));
}
