import type { Timing } from '../../foundation/timing';
import type { NotificationResponse, ResponseListener } from './back-end';

export const RELAY_HOLD_MS = 60_000;
export const RELAY_RETRY_MS = 1_000;

export interface ResponseRelayDeps {
  readonly timing: Timing;
  readonly onDropped?: (response: NotificationResponse) => void;
}

/** Holds a click until the app is ready for it: it may be the click that opened the app. */
export interface ResponseRelay {
  add(listener: ResponseListener): () => void;
  deliver(response: NotificationResponse): void;
}

export function createResponseRelay({ timing, onDropped }: ResponseRelayDeps): ResponseRelay {
  const listeners = new Set<ResponseListener>();
  let held: { readonly response: NotificationResponse; readonly since: number } | null = null;
  let willRetry = false;

  const isTakenBy = (listener: ResponseListener, response: NotificationResponse) => {
    try {
      return listener(response);
    } catch {
      return false;
    }
  };
  /** Every listener sees it; each knows its own kind. */
  const isTaken = (response: NotificationResponse) =>
    [...listeners].map((listener) => isTakenBy(listener, response)).includes(true);

  const retryLater = () => {
    if (willRetry) return;
    willRetry = true;
    timing.setTimeout(() => {
      willRetry = false;
      if (!held) return;
      const { response, since } = held;
      if (isTaken(response)) {
        held = null;
      } else if (timing.now() - since >= RELAY_HOLD_MS) {
        held = null;
        onDropped?.(response);
      } else {
        retryLater();
      }
    }, RELAY_RETRY_MS);
  };
  return {
    add(listener) {
      listeners.add(listener);
      if (held && isTakenBy(listener, held.response)) held = null;
      return () => {
        listeners.delete(listener);
      };
    },
    deliver(response) {
      if (isTaken(response)) return;
      held = { response, since: timing.now() };
      retryLater();
    },
  };
}
