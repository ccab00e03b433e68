import type { NavKey } from '../../config/nav-order';

/** Places whose screens are still being built: nothing shows them. Whoever adds a screen takes its line out. */
export const UNBUILT_PLACES: ReadonlySet<NavKey> = new Set([
  'map',
  'stations',
  'services',
  'ota',
  'nets',
  'dashboard',
  'mobiles',
  'grid',
  'igate',
  'digipeater',
  'iss',
  'composer',
  'sstv',
  'cw',
  'files',
  'packet',
  'feedback',
  'settings',
  'about',
]);
