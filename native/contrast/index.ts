import { AccessibilityInfo, Platform } from 'react-native';
import type { Contrast } from './api';

let more = false;

/** Each system has a setting, a question and an event of its own. */
const isIos = Platform.OS === 'ios';
const ask = isIos ? AccessibilityInfo.isDarkerSystemColorsEnabled : AccessibilityInfo.isHighTextContrastEnabled;
const EVENT = isIos ? 'darkerSystemColorsChanged' : 'highTextContrastChanged';

export const contrast: Contrast = {
  wantsMore: () => more,
  watch(onChange) {
    const keep = (answer: boolean) => {
      more = answer;
      onChange();
    };
    const subscription = AccessibilityInfo.addEventListener(EVENT, keep);
    // A system that cannot answer has no such setting.
    ask().then(keep, () => {});
    return () => subscription.remove();
  },
};
