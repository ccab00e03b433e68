import type { KeepAwake } from './api';

const held = new Set<string>();
let lock: WakeLockSentinel | null = null;

export const keepAwake: KeepAwake = {
  async activate(tag) {
    if (!navigator.wakeLock) throw new Error('this browser cannot keep the screen on');
    if (!document.hidden) await takeLock();
    if (held.size === 0) document.addEventListener('visibilitychange', takeAgain);
    held.add(tag);
  },
  async deactivate(tag) {
    held.delete(tag);
    if (held.size > 0) return;
    document.removeEventListener('visibilitychange', takeAgain);
    await lock?.release();
    lock = null;
  },
};

async function takeLock(): Promise<void> {
  if (!lock || lock.released) lock = await navigator.wakeLock.request('screen');
}

/** The browser takes the lock away whenever the page is hidden. */
function takeAgain(): void {
  // Refused on an almost empty battery, for example: the screen then goes dark as usual.
  if (!document.hidden) takeLock().catch(() => {});
}
