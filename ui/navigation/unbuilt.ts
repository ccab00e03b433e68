import type { NavKey } from '../../config/nav-order';
import { HAS_BACK_END, HAS_ONLINE_MAP } from '../../foundation/build-settings';

/** A place of the navigation, any other page by its address, or a feature that has neither. */
type Place = NavKey | `/${string}` | 'global-stations';

/** Places whose screens are still being built: nothing shows them. Whoever adds a screen takes its line out. */
export const UNBUILT_PLACES: ReadonlySet<Place> = new Set<Place>([
  // They need somebody who reads it, who lists them, who keeps it, and who hears them.
  ...(HAS_BACK_END ? [] : (['feedback', 'nets', '/settings/account', 'global-stations'] as const)),
  // What was never fetched can't be kept.
  ...(HAS_ONLINE_MAP ? [] : (['/settings/mapcache'] as const)),
]);

/** Whether there is a screen at an address, for those who would lead there. */
export function isBuilt(address: string): boolean {
  const unbuilt: ReadonlySet<string> = UNBUILT_PLACES;
  return !unbuilt.has(address) && !unbuilt.has(address.slice(1));
}
