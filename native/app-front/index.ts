/*
 * Derives front and focus from React Native's app state, asked anew at each call.
 */
import { AppState } from 'react-native';
import type { AppFront } from './api';

export const appFront: AppFront = {
  workBehind: 'stops',
  isInFront: () => AppState.currentState === 'active',
  isBehind: () => AppState.currentState === 'background',
  hasFocus: () => AppState.currentState === 'active',
  watch(changed) {
    // Going from active through inactive to background tells false twice, so a listener must bear
    // a repeated answer.
    const subscription = AppState.addEventListener('change', (state) => changed(state === 'active'));
    return () => subscription.remove();
  },
  watchFocus: () => () => {},
  hostSays() {},
};
