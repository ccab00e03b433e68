import type { NavKey } from '../../config/nav-order';
import { HAS_BACK_END } from '../../foundation/build-settings';

/** A place of the navigation, a page that only the list of all settings leads to, or a feature that has no place. */
type Place = NavKey | `/settings/${string}` | 'global-stations';

/** Places whose screens are still being built: nothing shows them. Whoever adds a screen takes its line out. */
export const UNBUILT_PLACES: ReadonlySet<Place> = new Set<Place>([
  'services',
  'ota',
  'nets',
  'iss',
  'sstv',
  'cw',
  'files',
  'packet',
  // Needs somebody who reads it.
  ...(HAS_BACK_END ? [] : (['feedback'] as const)),
  'about',
  '/settings/mapcache',
  '/settings/offlinemaps',
  '/settings/ota',
  '/settings/aprsthursday',
  '/settings/services',
  '/settings/account',
  'global-stations',
]);
