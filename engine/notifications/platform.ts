import type { NotificationBackend } from './back-end';
import { phoneNotifications } from './phone-back-end';

/** One for the whole app: a phone tells only once of the click that has started it. */
const notifications = phoneNotifications();

/** Where the station's notifications go in this runtime; null where nothing shows them. */
export function loadNotifications(): NotificationBackend | null {
  return notifications;
}
