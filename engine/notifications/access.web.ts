/*
 * Works out who shows notifications, the system behind the desktop app or else the browser, and
 * derives the answers from that. Where the system shows them, permission counts as granted and
 * nobody is asked.
 */
import { desktopInfo, isDesktop } from '../../foundation/desktop';
import type { NotificationAccess } from './access-api';

const systemShows = () => desktopInfo()?.notices === 'system';
const browserShows = () => !systemShows() && 'Notification' in globalThis;
/**
 * The order matters: reading Notification where the browser has none would throw.
 */
const isGranted = () => systemShows() || (browserShows() && Notification.permission === 'granted');

export const notificationAccess: NotificationAccess = {
  requestNotificationPermission: async () =>
    isGranted() || (browserShows() && (await Notification.requestPermission()) === 'granted'),
  hasNotificationPermission: async () => isGranted(),
  browserNotificationPermission: () => (browserShows() ? Notification.permission : null),
  remindersAvailable: () => systemShows() || browserShows(),
  remindersNeedOpenTab: () => !isDesktop(),
};
