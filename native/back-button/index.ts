/*
 * Hands each handler to React Native, which asks the one added last first.
 */
import { BackHandler } from 'react-native';
import type { BackButton } from './api';

export const backButton: BackButton = {
  watch: (handler) => {
    const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
    return () => subscription.remove();
  },
};
