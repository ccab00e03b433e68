import { type Href, router, useNavigationContainerRef } from 'expo-router';
import { useCallback } from 'react';
import { openOnceBack } from '../../native/way-back';
import { mapOpening, type NavigationState, type RouteParams, tabsCovered } from './tabs';

/** Opens a tab from any screen, and closes what lies over the tabs. */
export function useOpenTab(): (href: Href) => void {
  const rootState = useRootState();
  return useCallback((href) => openFrom(tabsCovered(rootState()), href), [rootState]);
}

/** Opens the map at a place. `leaving` is the screen that the map then leads back to. */
export function useShowOnMap(): (params: RouteParams, leaving: string) => void {
  const rootState = useRootState();
  return useCallback(
    (params, leaving) => {
      const opening = mapOpening(rootState(), params, leaving);
      const href = { pathname: '/map', params: opening.params } as const;
      openFrom(opening.dismiss, href);
    },
    [rootState],
  );
}

/**
 * In two steps: a browser's history would otherwise get the tab in the place of the one that lay below, and its Back
 * button would lead out of the app.
 */
function openFrom(isCovered: boolean, href: Href): void {
  const open = () => openOnceBack(() => router.navigate(href));
  if (isCovered) {
    router.dismissAll();
    setTimeout(open);
  } else open();
}

/** Reads which screens are open at the moment of the call. */
export function useRootState(): () => NavigationState | undefined {
  const container = useNavigationContainerRef();
  return useCallback(() => (container.isReady() ? container.getRootState() : undefined), [container]);
}
