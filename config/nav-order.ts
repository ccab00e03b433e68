import type { FeatureFlag, FeatureFlags } from '../foundation/remote/feature-flags';

/** Every place that the navigation leads to, in the order in which a new station shows them. */
export const DEFAULT_NAV_ORDER = [
  'messages',
  'map',
  'stations',
  'services',
  'packets',
  'radio',
  'ota',
  'nets',
  'dashboard',
  'archived',
  'waiting',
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
] as const;

export type NavKey = (typeof DEFAULT_NAV_ORDER)[number];
export type NavOrder = readonly NavKey[];

/** The places that a feature flag can hide. "packet" is the packet terminal. */
const NAV_FLAGS: ReadonlyMap<NavKey, FeatureFlag> = new Map([
  ['sstv', 'sstv'],
  ['cw', 'cw'],
  ['packet', 'packet'],
  ['files', 'files'],
]);

const CLOSING: ReadonlySet<NavKey> = new Set(['feedback', 'settings', 'about']);

/**
 * The whole order out of a stored one, which may be of a version with other places. New ones go before the help and the
 * settings that end the list, so that those stay where the operator looks for them.
 */
export function normalizeNavOrder(stored: unknown): NavOrder {
  const kept = Array.isArray(stored) ? [...new Set(stored.filter(isNavKey))] : [];
  const missing = DEFAULT_NAV_ORDER.filter((key) => !kept.includes(key));
  const closingFrom = kept.findLastIndex((key) => !CLOSING.has(key)) + 1;
  const at = closingFrom === 0 ? kept.length : closingFrom;
  return [
    ...kept.slice(0, at),
    ...missing.filter((key) => !CLOSING.has(key)),
    ...kept.slice(at),
    ...missing.filter((key) => CLOSING.has(key)),
  ];
}

function isNavKey(value: unknown): value is NavKey {
  return (DEFAULT_NAV_ORDER as readonly unknown[]).includes(value);
}

/** The order without the places whose flag is off; the very same list when none is. */
export function visibleNavOrder(order: NavOrder, flags: FeatureFlags): NavOrder {
  const shown = order.filter((key) => {
    const flag = NAV_FLAGS.get(key);
    return !flag || flags[flag];
  });
  return shown.length === order.length ? order : shown;
}
