/*
 * Assembles the notification functions over one backend. Message notices, event notices and
 * reminders share a single Poster, so its channel setup and its memory of the last failure are
 * common to them, while the answers work on the backend directly.
 */
import { type Clocks, systemTiming } from '../../foundation/time/timing';
import { answers } from './answers';
import { NO_NOTIFICATIONS, type Notifications } from './api';
import type { NotificationBackend } from './back-end';
import { eventNotices } from './event-notices';
import { messageNotices } from './message-notices';
import { Poster } from './poster';
import { reminders } from './reminders';

/** The notifications of one platform; without a platform that has any, nobody is told of anything. */
export function createNotifications(backend: NotificationBackend | null, timing: Clocks = systemTiming): Notifications {
  if (!backend) return NO_NOTIFICATIONS;
  const poster = new Poster(backend);
  // The poster's attempt reports only whether the task threw, so the answer itself travels out
  // through isGranted. A permission call that throws therefore counts as not granted.
  const allowed = async (ask: () => Promise<boolean>) => {
    let isGranted = false;
    await poster.attempt(async () => {
      isGranted = await ask();
    });
    return isGranted;
  };
  return {
    notificationsAvailable: true,
    setupNotifications: () => poster.setup(),
    requestNotificationPermission: () =>
      allowed(async () => (await backend.readPermission()) || (await backend.askPermission())),
    hasNotificationPermission: () => allowed(() => backend.readPermission()),
    clearBadge: () => void poster.attempt(() => backend.setBadgeCount(0)),
    push: backend.push,
    ...messageNotices(poster, timing),
    ...eventNotices(poster),
    ...reminders(poster),
    ...answers(backend),
  };
}
