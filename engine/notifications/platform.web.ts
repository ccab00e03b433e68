/*
 * Offers the browser's notifications only where a global Notification exists.
 */
import type { NotificationBackend } from './back-end';
import { browserNotifications } from './browser-back-end';

export function loadNotifications(): NotificationBackend | null {
  return 'Notification' in globalThis ? browserNotifications() : null;
}
