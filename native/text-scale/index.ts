/*
 * Takes both scales from the system's font scale, and passes on changes of the dimensions to those
 * who watch.
 */
import { Dimensions, PixelRatio } from 'react-native';
import type { TextScale } from './api';

export const textScale: TextScale = {
  now: PixelRatio.getFontScale,
  ofSmallLetters: PixelRatio.getFontScale,
  watch(onChange) {
    const subscription = Dimensions.addEventListener('change', onChange);
    return () => subscription.remove();
  },
  sparesTexts: true,
};
