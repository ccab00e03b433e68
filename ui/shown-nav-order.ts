import { useMemo } from 'react';
import { type NavOrder, visibleNavOrder } from '../config/nav-order';
import { useEngine } from '../engine/use-engine';
import { useFeatureFlags } from '../foundation/feature-flags';

/** The places that bars and drawers show, in the operator's order. */
export function useShownNavOrder(): NavOrder {
  const { navOrder } = useEngine().config;
  const flags = useFeatureFlags();
  return useMemo(() => visibleNavOrder(navOrder, flags), [navOrder, flags]);
}
