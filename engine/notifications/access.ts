/*
 * Answers what screens ask about permission and reminders from one notifications object, which is
 * built when this module loads, over the back end that loadNotifications gives.
 */
import type { NotificationAccess } from './access-api';
import { createNotifications } from './notifications';
import { loadNotifications } from './platform';

const notifications = createNotifications(loadNotifications());

export const notificationAccess: NotificationAccess = {
  requestNotificationPermission: notifications.requestNotificationPermission,
  hasNotificationPermission: notifications.hasNotificationPermission,
  browserNotificationPermission: () => null,
  remindersAvailable: () => notifications.notificationsAvailable,
  remindersNeedOpenTab: () => false,
};
