/*
 * Narrows the operator's order to the places that can be shown: first those in ABSENT_PLACES drop
 * out, then visibleNavOrder applies the feature flags.
 */
import { useMemo } from 'react';
import { type NavOrder, visibleNavOrder } from '../config/nav-order';
import { useEngineValue } from '../engine/use-engine';
import { type FeatureFlags, useFeatureFlags } from '../foundation/remote/feature-flags';
import { ABSENT_PLACES } from './navigation/absent-places';

/** The places that bars and drawers show, in the operator's order. */
export function useShownNavOrder(): NavOrder {
  const navOrder = useEngineValue(({ config }) => config.navOrder);
  const flags = useFeatureFlags();
  // The same array comes back until the order or the flags change.
  return useMemo(() => shownNavOrder(navOrder, flags), [navOrder, flags]);
}

export function shownNavOrder(order: NavOrder, flags: FeatureFlags): NavOrder {
  return visibleNavOrder(
    order.filter((key) => !ABSENT_PLACES.has(key)),
    flags,
  );
}
