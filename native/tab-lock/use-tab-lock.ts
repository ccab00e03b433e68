/*
 * Renders a component again when the lock's state changes; states are strings, so equal ones
 * compare as equal.
 */
import { useSyncExternalStore } from 'react';
import { onTabLockChange, tabLockState } from '.';
import type { TabLockState } from './api';

export function useTabLock(): TabLockState {
  return useSyncExternalStore(onTabLockChange, tabLockState, tabLockState);
}
