import { useNavigationContainerRef } from 'expo-router';
import { useEffect } from 'react';
import { noteApp } from '../foundation/logs/app-log';
import { useRootState } from '../ui/navigation/open-tab';
import { tabNavigatorCount, tabNavigatorsLine } from '../ui/navigation/tabs';

/** Writes down when the stack holds more than the one tab navigator that it should, and when it is back to one. */
export function useTabNavigatorNote(): void {
  const container = useNavigationContainerRef();
  const rootState = useRootState();
  useEffect(() => {
    let count = tabNavigatorCount(rootState());
    return container.addListener('state', () => {
      const root = rootState();
      const line = tabNavigatorsLine(count, root);
      if (line) noteApp('app', line);
      count = tabNavigatorCount(root);
    });
  }, [container, rootState]);
}
