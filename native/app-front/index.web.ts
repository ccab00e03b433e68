import type { AppFront } from './api';

const isInFront = () => document.visibilityState === 'visible';

export const appFront: AppFront = {
  workBehind: 'slows',
  isInFront,
  isBehind: () => !isInFront(),
  watch(changed) {
    const tell = () => changed(isInFront());
    document.addEventListener('visibilitychange', tell);
    return () => document.removeEventListener('visibilitychange', tell);
  },
  hostSays() {},
};
