/*
 * Gives a Node runtime the desktop shim inside the desktop host, and null elsewhere.
 */
import { isDesktop } from '../../foundation/desktop';
import type { NotificationBackend } from './back-end';
import { desktopNotificationsShim } from './desktop-back-end';

export function loadNotifications(): NotificationBackend | null {
  return isDesktop() ? desktopNotificationsShim() : null;
}
