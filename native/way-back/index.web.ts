import type { KeepBackInside } from './api';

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
