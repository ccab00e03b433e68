import { asError } from '../../foundation/as-error';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import { NOTIFY_WORKER_URL } from '../../foundation/page-worker';
import { tabLockState } from '../../native/tab-lock';
import {
  asNotificationData,
  DEFAULT_ACTION,
  type NamedRequest,
  type NotificationData,
  type NotificationResponse,
} from './back-end';
import { describeClick } from './response-relay';

export const NOTIFY_ICON = '/icons/icon-192.png';

// What the page and its worker say to each other.
const WORKER_READY = 'aprs-notify-ready';
const WORKER_CLICK = 'aprs-notify-click';

/** What a notification carries inside the browser. */
interface CarriedData {
  readonly identifier: string;
  readonly data: NotificationData;
}

/** What the browser is told to show. Its type in the DOM library lacks the buttons. */
interface WorkerNotificationOptions extends NotificationOptions {
  readonly data: CarriedData;
  readonly actions?: readonly { readonly action: string; readonly title: string }[];
}

/** A browser shows only so many buttons; one that doesn't say how many gets them all. */
export function workerNotificationOptions(
  { identifier, body, data, category }: NamedRequest,
  maxActions: unknown,
): WorkerNotificationOptions {
  const most = typeof maxActions === 'number' && maxActions >= 0 ? maxActions : undefined;
  const actions = (category?.actions ?? [])
    .slice(0, most)
    .map((action) => ({ action: action.identifier, title: t(action.title) }));
  return {
    body,
    tag: identifier,
    icon: NOTIFY_ICON,
    data: { identifier, data },
    ...(actions.length > 0 && { actions }),
  };
}

export function workerNotificationData(notification: Pick<Notification, 'data'>): NotificationData {
  return asNotificationData((notification.data as Partial<CarriedData> | null)?.data);
}

interface WorkerClick extends NotificationResponse {
  /** No page was open, so the worker has opened this one. */
  readonly opened: boolean;
}

export function workerClickResponse(message: unknown): WorkerClick | null {
  if (typeof message !== 'object' || message === null || !('type' in message) || message.type !== WORKER_CLICK) {
    return null;
  }
  const { action, identifier, data, opened } = message as Readonly<Record<string, unknown>>;
  return {
    actionIdentifier: typeof action === 'string' && action !== '' ? action : DEFAULT_ACTION,
    identifier: typeof identifier === 'string' ? identifier : '',
    data: asNotificationData(data),
    opened: opened === true,
  };
}

/** Registers the worker and passes on the clicks that it tells of. Null where the browser has none. */
export async function startBrowserWorker(
  onClick: (response: NotificationResponse) => void,
): Promise<ServiceWorkerRegistration | null> {
  const container = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  if (!container) return null;
  container.addEventListener('message', ({ data, ports }) => {
    const response = workerClickResponse(data);
    if (!response || isStationElsewhere()) return;
    ports[0]?.postMessage('taken');
    if (response.opened) noteApp('notify', `a notification ${describeClick(response)} opened the app: no tab was open`);
    onClick(response);
  });
  container.startMessages();
  try {
    await container.register(NOTIFY_WORKER_URL, { scope: '/', updateViaCache: 'none' });
    const registration = await container.ready;
    noteApp('notify', 'service worker running');
    registration.active?.postMessage({ type: WORKER_READY });
    return registration;
  } catch (error) {
    noteApp('notify', `service worker failed to start: ${asError(error).message}`);
    return null;
  }
}

/** Every tab hears of a click. A page that is only starting may well be the one that the click has opened. */
function isStationElsewhere(): boolean {
  const state = tabLockState();
  return state !== 'held' && state !== 'waiting';
}
