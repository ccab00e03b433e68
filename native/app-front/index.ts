import { AppState } from 'react-native';
import type { AppFront } from './api';

export const appFront: AppFront = {
  isInFront: () => AppState.currentState === 'active',
  watch(changed) {
    const subscription = AppState.addEventListener('change', (state) => changed(state === 'active'));
    return () => subscription.remove();
  },
  hostSays() {},
};
