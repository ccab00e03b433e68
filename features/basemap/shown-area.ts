import { Published } from '../../seam/service';
import type { GeoBounds } from '../grid/maidenhead';

/** What the map of this window showed last, for pages that speak of it. */
export const shownArea = new Published<GeoBounds | null>(null);
