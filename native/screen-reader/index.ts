/*
 * Passes questions and announcements to React Native's AccessibilityInfo. isOn() gives the state
 * at one moment, while watch() reports later changes until its returned function is called.
 */
import { AccessibilityInfo } from 'react-native';
import type { ScreenReader } from './api';

export const screenReader: ScreenReader = {
  isOn: () => AccessibilityInfo.isScreenReaderEnabled(),
  watch: (onChange) => {
    const subscription = AccessibilityInfo.addEventListener('screenReaderChanged', onChange);
    return () => subscription.remove();
  },
  announce: (text) => AccessibilityInfo.announceForAccessibility(text),
};
