import type { Snapshot } from './service';

/**
 * The same state for those who need long to draw it: after each change they are left alone for as many milliseconds as
 * `pauseAfter` says, and then hear of the newest.
 */
export function paced<T>(snapshot: Snapshot<T>, pauseAfter: (state: T) => number): Snapshot<T> {
  const listeners = new Set<() => void>();
  let shown = snapshot.get();
  let pause: ReturnType<typeof setTimeout> | null = null;
  let unsubscribe = () => {};

  function look() {
    if (pause !== null || Object.is(shown, snapshot.get())) return;
    shown = snapshot.get();
    pause = setTimeout(() => {
      pause = null;
      look();
    }, pauseAfter(shown));
    for (const changed of [...listeners]) changed();
  }

  return {
    get: () => (listeners.size === 0 ? snapshot.get() : shown),
    subscribe(changed) {
      const subscription = () => changed();
      if (listeners.size === 0) {
        shown = snapshot.get();
        unsubscribe = snapshot.subscribe(look);
      }
      listeners.add(subscription);
      return () => {
        listeners.delete(subscription);
        if (listeners.size === 0) unsubscribe();
      };
    },
  };
}
