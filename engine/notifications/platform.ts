import type { NotificationBackend } from './back-end';
import { phoneNotifications } from './phone-back-end';

/** Where the station's notifications go in this runtime; null where nothing shows them. */
export function platformNotifications(): NotificationBackend | null {
  return phoneNotifications();
}
