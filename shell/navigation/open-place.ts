import { router } from 'expo-router';
import { useCallback } from 'react';
import { openOnceBack } from '../../native/way-back';
import { useOpenTab, useRootState } from '../../ui/navigation/open-tab';
import { tabsCovered } from '../../ui/navigation/tabs';
import { type NavItem, navHref } from './places';

/** Goes to a place from the sidebar, which is there beside every screen: whatever is open makes way. */
export function useOpenPlace(): (item: NavItem) => void {
  const openTab = useOpenTab();
  const rootState = useRootState();
  return useCallback(
    (item) => {
      const href = navHref(item);
      if (item.kind === 'tab') return openTab(href);
      if (tabsCovered(rootState())) router.dismissAll();
      openOnceBack(() => router.push(href));
    },
    [openTab, rootState],
  );
}
