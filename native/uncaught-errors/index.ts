/*
 * Hears of uncaught errors through the runtime's global handler, and of failed promises through
 * Hermes. Each hook is optional, and where one is missing that part does nothing.
 */
import type { WatchUncaughtErrors } from './api';

interface Runtime {
  readonly ErrorUtils?: {
    getGlobalHandler(): GlobalHandler | undefined;
    setGlobalHandler(handler: GlobalHandler): void;
  };
  readonly HermesInternal?: {
    enablePromiseRejectionTracker?(options: {
      readonly allRejections: boolean;
      readonly onUnhandled: (id: number, reason: unknown) => void;
    }): void;
  };
}

type GlobalHandler = (error: unknown, isFatal?: boolean) => void;

export const watchUncaughtErrors: WatchUncaughtErrors = ({ thrown, rejected }) => {
  const { ErrorUtils, HermesInternal } = globalThis as Runtime;
  // Has to be read before the new handler takes its place; called after `thrown`, it still does
  // what the platform does with the error.
  const previous = ErrorUtils?.getGlobalHandler();
  ErrorUtils?.setGlobalHandler((error, isFatal) => {
    // An error counts as fatal unless the runtime says false: undefined gives true.
    thrown(error, isFatal !== false);
    previous?.(error, isFatal);
  });
  HermesInternal?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled(_id, reason) {
      rejected(reason);
      // This takes the place of the development build's own tracker, which would have shown it.
      console.error('A promise failed and nobody waited for it', reason);
    },
  });
};
