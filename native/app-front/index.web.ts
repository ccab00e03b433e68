/*
 * Answers from the page's visibility and focus, asked of the browser at each call.
 */
import type { AppFront } from './api';

const isInFront = () => document.visibilityState === 'visible';

export const appFront: AppFront = {
  workBehind: 'slows',
  isInFront,
  isBehind: () => !isInFront(),
  hasFocus: () => isInFront() && document.hasFocus(),
  watch(changed) {
    // The event doesn't carry the new state, so it is read when the event fires.
    const tell = () => changed(isInFront());
    document.addEventListener('visibilitychange', tell);
    return () => document.removeEventListener('visibilitychange', tell);
  },
  watchFocus(changed) {
    for (const event of ['focus', 'blur']) window.addEventListener(event, changed);
    return () => {
      // Removing works only with the very function that was added, so `changed` is passed without
      // a wrapper.
      for (const event of ['focus', 'blur']) window.removeEventListener(event, changed);
    };
  },
  hostSays() {},
};
