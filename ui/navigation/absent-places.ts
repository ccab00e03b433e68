import type { NavKey } from '../../config/nav-order';
import { HAS_BACK_END, HAS_ONLINE_MAP } from '../../foundation/build-settings';

/** A place of the navigation, any other page by its address, or a feature that has neither. */
type Place = NavKey | `/${string}` | 'global-stations';

/** Places that would have nothing to show in this build: no list leads there. */
export const ABSENT_PLACES: ReadonlySet<Place> = new Set<Place>([
  // They need somebody who reads it, who lists them, who keeps it, and who hears them.
  ...(HAS_BACK_END ? [] : (['feedback', 'nets', '/settings/account', 'global-stations'] as const)),
  // What was never fetched can't be kept.
  ...(HAS_ONLINE_MAP ? [] : (['/settings/mapcache'] as const)),
]);
