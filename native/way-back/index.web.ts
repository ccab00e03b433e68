import type { KeepBackInside, OpenOnceBack } from './api';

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
let isOnTheWay = false;
let next: (() => void) | null = null;

export const openOnceBack: OpenOnceBack = (open) => {
  if (isOnTheWay) next = open;
  else open();
};

// The router itself waits for a tenth of a second. On a busy computer Firefox takes longer, and what the router has opened
// meanwhile would give way to the place that the browser then comes back to.
const { go } = window.history;
window.history.go = (steps) => {
  const arrived = () => {
    clearTimeout(timer);
    window.removeEventListener('popstate', arrived);
    isOnTheWay = false;
    const open = next;
    next = null;
    open?.();
  };
  const timer = setTimeout(arrived, LONGEST_WAY_MS);
  window.addEventListener('popstate', arrived);
  isOnTheWay = true;
  go.call(window.history, steps);
};
