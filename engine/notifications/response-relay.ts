/*
 * Passes notification responses to the listeners and keeps one that nobody takes. The held
 * response is offered to each newly added listener and, about once a second, to all of them, until
 * one returns true or a minute has passed. There is room for a single one, so a newer response
 * that nobody takes replaces it.
 */
import { noteApp } from '../../foundation/logs/app-log';
import type { Timing } from '../../foundation/time/timing';
import { DEFAULT_ACTION, type NotificationResponse, type ResponseListener } from './back-end';

const RELAY_HOLD_MS = 60_000;
const RELAY_RETRY_MS = 1_000;

/** Holds a click until the app is ready for it: it may be the click that opened the app. */
interface ResponseRelay {
  add(listener: ResponseListener): () => void;
  deliver(response: NotificationResponse): void;
}

export function createResponseRelay(timing: Timing): ResponseRelay {
  const listeners = new Set<ResponseListener>();
  let held: { readonly response: NotificationResponse; readonly since: number } | null = null;
  let willRetry = false;

  const isTakenBy = (listener: ResponseListener, response: NotificationResponse) => {
    try {
      return listener(response);
    } catch {
      // A listener that throws counts as not having taken the response, and the others still get
      // their turn.
      return false;
    }
  };
  /** Every listener sees it; each knows its own kind. */
  const isTaken = (response: NotificationResponse) =>
    [...listeners].map((listener) => isTakenBy(listener, response)).includes(true);

  const retryLater = () => {
    // One timer is enough, since it looks at whatever is held when it fires.
    if (willRetry) return;
    willRetry = true;
    timing.setTimeout(() => {
      willRetry = false;
      // A listener added since then may have taken the response already.
      if (!held) return;
      const { response, since } = held;
      if (isTaken(response)) {
        held = null;
      } else if (timing.uptime() - since >= RELAY_HOLD_MS) {
        held = null;
        noteApp('notify', `a notification ${describeClick(response)} went unanswered: the app was not ready in time`);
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
      held = { response, since: timing.uptime() };
      retryLater();
    },
  };
}

export function describeClick({ actionIdentifier }: NotificationResponse): string {
  return actionIdentifier === DEFAULT_ACTION ? 'click' : `button ${actionIdentifier}`;
}
