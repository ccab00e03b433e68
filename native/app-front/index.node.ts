/*
 * Keeps the front and focus state that the host reports through `hostSays`, and tells the
 * listeners when the front changes.
 */
import type { AppFront } from './api';

let inFront = false;
let focused = false;
const listeners = new Set<(inFront: boolean) => void>();

export const appFront: AppFront = {
  workBehind: 'runs',
  isInFront: () => inFront,
  isBehind: () => !inFront,
  hasFocus: () => focused,
  watch(changed) {
    listeners.add(changed);
    return () => {
      listeners.delete(changed);
    };
  },
  watchFocus: () => () => {},
  hostSays(now, hasFocus = now) {
    // Set before the early return, because the focus can move while the front stays as it was.
    focused = hasFocus;
    if (now === inFront) return;
    inFront = now;
    // Goes over a copy, so that listeners may come or go during the round.
    for (const changed of [...listeners]) changed(now);
  },
};
