import { isDesktop } from '../../foundation/desktop';
import type { NotificationBackend } from './back-end';
import { desktopNotifications } from './desktop-back-end';

export function platformNotifications(): NotificationBackend | null {
  return isDesktop() ? desktopNotifications() : null;
}
