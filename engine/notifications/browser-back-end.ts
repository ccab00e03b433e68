/*
 * Puts notifications on screen from a browser tab. One for now goes out through the service worker
 * if that is running, otherwise through the page itself, except in phone browsers; one with a time
 * waits in an in-memory schedule and comes back through the same function when due. Clicks from
 * the worker and from the page meet in one relay, where the listeners are added. What is on show
 * can likewise come from either, so listing and dismissing ask both.
 */
import { asError } from '../../foundation/as-error';
import { noteApp } from '../../foundation/logs/app-log';
import { MINUTE_MS } from '../../foundation/time/durations';
import { systemTiming, type Timing } from '../../foundation/time/timing';
import { NO_PUSH } from './api';
import { type NamedRequest, type NotificationBackend, requestNames } from './back-end';
import { startBrowserWorker, workerNotificationData, workerNotificationOptions } from './browser-worker';
import { createDesktopSchedule } from './desktop-schedule';
import { PageNotifications } from './page-notifications';
import { createResponseRelay } from './response-relay';

/**
 * Bounds each wait for the worker, since the browser's `ready` promise neither rejects nor gives
 * up by itself.
 */
const WORKER_START_WAIT_MS = 5_000;

/** Phones' browsers refuse notifications that come from a page itself. */
export function isPhoneBrowser(userAgent: string): boolean {
  return /android|iphone|ipad|ipod/i.test(userAgent);
}

/** The notifications of a page that runs the station itself. */
export function browserNotifications(timing: Timing = systemTiming): NotificationBackend {
  const relay = createResponseRelay(timing);
  const withName = requestNames(timing);
  const onPage = new PageNotifications(relay.deliver);
  const starting = startBrowserWorker(relay.deliver);
  // Each call races the one start against a fresh timer, so a worker that comes up late still
  // serves later calls. Null means none, or none yet.
  const browserWorker = () => Promise.race([starting, after(timing, WORKER_START_WAIT_MS)]);

  // The reason noted last: the same one in a row is logged once, and a notification that gets
  // through clears it.
  let block: string | null = null;
  const noteBrowserBlock = (reason: string) => {
    if (reason !== block) noteApp('notify', `not shown: ${reason}`);
    block = reason;
  };
  const showInBrowser = async (request: NamedRequest, evenInFront: boolean) => {
    // Visible alone isn't enough, as the user may be typing in a window beside this one. Due
    // reminders pass `evenInFront` and skip the check.
    if (!evenInFront && document.visibilityState === 'visible' && document.hasFocus()) return;
    const { permission } = Notification;
    if (permission !== 'granted') return noteBrowserBlock(`the browser has not allowed notifications (${permission})`);
    try {
      const registration = await browserWorker();
      if (registration) {
        const { maxActions } = Notification as { readonly maxActions?: unknown };
        await registration.showNotification(request.title, workerNotificationOptions(request, maxActions));
      } else if (isPhoneBrowser(navigator.userAgent)) {
        return noteBrowserBlock('a phone browser can show one only through the service worker, which is not running');
      } else {
        onPage.show(request);
      }
      block = null;
    } catch (error) {
      noteBrowserBlock(`the browser refused it: ${asError(error).message}`);
    }
  };

  const browserSchedule = createDesktopSchedule({
    timing,
    show: async (request) => {
      noteApp('notify', `reminder due: ${request.identifier}`);
      await showInBrowser(request, true);
    },
    onDropped: ({ identifier }, latenessMs) => {
      // In whole minutes: 400,000 ms late reads as 7.
      const late = `due ${Math.round(latenessMs / MINUTE_MS)} min ago, while the tab was paused or asleep`;
      noteApp('notify', `reminder ${identifier} dropped: ${late}`);
    },
  });
  return {
    settings: null,
    readPermission: async () => Notification.permission === 'granted',
    // Browsers want to be asked after a click; the screens do that.
    askPermission: async () => false,
    async scheduleNotification(request) {
      const named = withName(request);
      // A time already past goes to the schedule too, which shows it at once, or drops it when it
      // is over five minutes late.
      if (request.at === undefined) await showInBrowser(named, false);
      else browserSchedule.add({ ...named, at: request.at });
    },
    listScheduled: async () => browserSchedule.list().map(({ identifier }) => identifier),
    cancelScheduled: async (identifier) => browserSchedule.cancel(identifier),
    presented: {
      async list() {
        const byWorker = (await (await browserWorker())?.getNotifications()) ?? [];
        const shown = byWorker.map((notification) => ({
          identifier: notification.tag,
          data: workerNotificationData(notification),
        }));
        return [...shown, ...onPage.list()];
      },
      async dismiss(identifier) {
        onPage.dismiss(identifier);
        // The tag is the identifier that workerNotificationOptions put there.
        const byWorker = (await (await browserWorker())?.getNotifications({ tag: identifier })) ?? [];
        for (const notification of byWorker) notification.close();
      },
    },
    addResponseListener: relay.add,
    async setBadgeCount() {},
    push: NO_PUSH,
  };
}

function after(timing: Timing, ms: number): Promise<null> {
  return new Promise((resolve) => {
    timing.setTimeout(() => resolve(null), ms);
  });
}
