/*
 * Hands notifications to the desktop host and turns its click events back into responses. The host
 * gets a title, a body and one string, in which the identifier and the data travel as JSON; a
 * click is expected to bring that string back, and it is parsed here. Requests with a time wait in
 * the in-memory schedule and leave through the same `show`.
 */
import { invoke, listen } from '../../foundation/desktop';
import { parseJson } from '../../foundation/json';
import { systemTiming, type Timing } from '../../foundation/time/timing';
import { NO_PUSH } from './api';
import {
  asNotificationData,
  DEFAULT_ACTION,
  type NamedRequest,
  type NotificationBackend,
  type NotificationData,
  type NotificationResponse,
  requestNames,
} from './back-end';
import { createDesktopSchedule } from './desktop-schedule';

const DESKTOP_PUSH_TOKEN = 'desktop';

/** The desktop host's notifications. It shows them and tells of clicks; everything else is done here. */
export function desktopNotificationsShim(timing: Timing = systemTiming): NotificationBackend {
  const withName = requestNames(timing);
  const show = (request: NamedRequest) =>
    invoke('notify', { title: request.title, body: request.body ?? '', data: desktopToastData(request) });
  const schedule = createDesktopSchedule({ timing, show });
  const isAllowed = async () => (await invoke('notification_permission')) === 'granted';
  return {
    settings: null,
    readPermission: isAllowed,
    askPermission: isAllowed,
    async scheduleNotification(request) {
      const named = withName(request);
      const { at } = request;
      // The schedule compares `at` with the clock: NaN would pass for due at its next tick, and
      // Infinity would stay in the list for good.
      if (at === undefined) await show(named);
      else if (Number.isFinite(at)) schedule.add({ ...named, at });
      else throw new Error('desktop notifications support a date trigger only');
    },
    listScheduled: async () => schedule.list().map(({ identifier }) => identifier),
    cancelScheduled: async (identifier) => schedule.cancel(identifier),
    presented: null,
    addResponseListener(listener) {
      const subscription = listen('notification-clicked', (event) => {
        const response = desktopToastResponse((event as { readonly data?: unknown } | null)?.data);
        if (response) listener(response);
      }).catch(() => () => {});
      // Listening starts asynchronously, so ending it waits until it has begun. If it never did,
      // the catch above supplies an end that does nothing.
      return () => void subscription.then((end) => end());
    },
    async setBadgeCount() {},
    push: { ...NO_PUSH, devicePushToken: async () => DESKTOP_PUSH_TOKEN, registerPushTask: async () => true },
  };
}

interface ToastData {
  readonly identifier: string;
  readonly data: NotificationData;
}

/** What goes with a notification to whoever shows it, and comes back with the click. */
export function desktopToastData({ identifier, data }: ToastData): string {
  return JSON.stringify({ identifier, data });
}

/**
 * Null, which reaches no listener, for a payload that isn't a string or doesn't parse to an
 * object. The action is fixed because the string carries none, and an identifier of the wrong type
 * becomes an empty one.
 */
export function desktopToastResponse(text: unknown): NotificationResponse | null {
  const toast = typeof text === 'string' ? parseJson(text) : null;
  if (typeof toast !== 'object' || toast === null) return null;
  const { identifier, data } = toast as Partial<Record<keyof ToastData, unknown>>;
  return {
    actionIdentifier: DEFAULT_ACTION,
    identifier: typeof identifier === 'string' ? identifier : '',
    data: asNotificationData(data),
  };
}
