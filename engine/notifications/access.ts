import type { NotificationAccess } from './access-api';
import { createNotifications } from './notifications';
import { platformNotifications } from './platform';

const notifications = createNotifications(platformNotifications());

export const notificationAccess: NotificationAccess = {
  permitNotifications: notifications.requestPermission,
  hasNotificationPermission: notifications.hasPermission,
  browserNotificationPermission: () => null,
  remindersAvailable: () => notifications.available,
  remindersNeedOpenTab: () => false,
};
