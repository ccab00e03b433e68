import type { WatchUncaughtErrors } from './api';

/** A page goes on after any error, so none is fatal. */
export const watchUncaughtErrors: WatchUncaughtErrors = ({ thrown, rejected }) => {
  window.addEventListener('error', ({ error }) => {
    // Scripts of other sites and the browser's own notices come without an error, and say nothing about the app.
    if (error !== null && error !== undefined) thrown(error, false);
  });
  window.addEventListener('unhandledrejection', ({ reason }) => rejected(reason));
};
