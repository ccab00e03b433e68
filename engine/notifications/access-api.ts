/** What screens ask before they offer a notification or switch one on. */
export interface NotificationAccess {
  /** Asks the user, unless they have answered before. */
  requestNotificationPermission(): Promise<boolean>;
  hasNotificationPermission(): Promise<boolean>;
  /** The browser's own word where notifications are the browser's; null everywhere else. */
  browserNotificationPermission(): 'granted' | 'denied' | 'default' | null;
  /** Whether a notification can be planned for later. */
  remindersAvailable(): boolean;
  /** They come only while this page is open. */
  remindersNeedOpenTab(): boolean;
}
