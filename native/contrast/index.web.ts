/*
 * Asks the browser's media query about contrast, anew at each question.
 */
import type { Contrast } from './api';

const query = () => window.matchMedia('(prefers-contrast: more)');

export const contrast: Contrast = {
  wantsMore: () => query().matches,
  watch(onChange) {
    // Kept for the removal, which must reach the same object that got the listener.
    const asked = query();
    asked.addEventListener('change', onChange);
    return () => asked.removeEventListener('change', onChange);
  },
};
