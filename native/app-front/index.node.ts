import type { AppFront } from './api';

let inFront = false;
const listeners = new Set<(inFront: boolean) => void>();

export const appFront: AppFront = {
  workBehind: 'runs',
  isInFront: () => inFront,
  isBehind: () => !inFront,
  watch(changed) {
    listeners.add(changed);
    return () => {
      listeners.delete(changed);
    };
  },
  hostSays(now) {
    if (now === inFront) return;
    inFront = now;
    for (const changed of [...listeners]) changed(now);
  },
};
