import type { NotificationBackend } from './back-end';
import { browserNotifications } from './browser-back-end';

export function platformNotifications(): NotificationBackend | null {
  return 'Notification' in globalThis ? browserNotifications() : null;
}
