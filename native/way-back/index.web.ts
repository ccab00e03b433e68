import type { CameBack, KeepBackInside } from './api';

/** The history gets a second entry for the same screen: Back leads from one to the other, and the router hears nothing. */
export const keepBackInside: KeepBackInside = (onBack) => {
  let onReturn = onBack;
  const listening = new AbortController();
  function returned(event: PopStateEvent) {
    event.stopImmediatePropagation();
    listening.abort();
    onReturn();
  }
  window.history.pushState(window.history.state, '');
  window.addEventListener('popstate', returned, { capture: true, signal: listening.signal });
  return {
    leave: () =>
      new Promise((resolve) => {
        onReturn = resolve;
        window.history.back();
      }),
    forget: () => listening.abort(),
  };
};

/** Where the history is shorter than the router thinks, the browser goes nowhere and tells nobody. */
const LONGEST_WAY_MS = 2000;
let way: Promise<void> = Promise.resolve();

export const cameBack: CameBack = () => way;

// The router itself waits for a tenth of a second. On a busy computer Firefox takes longer, and what the router has opened
// meanwhile would give way to the place that the browser then comes back to.
const { go } = window.history;
window.history.go = (steps) => {
  way = new Promise((arrived) => {
    window.addEventListener('popstate', () => arrived(), { once: true });
    setTimeout(arrived, LONGEST_WAY_MS);
  });
  go.call(window.history, steps);
};
