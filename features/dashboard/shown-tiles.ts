import { HAS_BACK_END } from '../../foundation/build-settings';
import { isOtaTile, type TileId } from './tile-specs';

/** Tiles that could never show anything stay in a stored arrangement, but nothing shows or offers them. */
export function isShownTile(id: TileId): boolean {
  return HAS_BACK_END || !isOtaTile(id);
}
