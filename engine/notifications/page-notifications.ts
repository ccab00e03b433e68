/*
 * Shows notifications through the browser's Notification constructor and keeps each open one under
 * its identifier, so that it can be listed or dismissed until it closes. A click focuses the
 * window, closes the notification and hands its data to the callback given at construction.
 */
import { DEFAULT_ACTION, type NamedRequest, type NotificationResponse } from './back-end';
import { NOTIFY_ICON } from './browser-worker';

/** Notifications that a page shows by itself. They can't have buttons, and end with the page. */
export class PageNotifications {
  private readonly onClick: (response: NotificationResponse) => void;
  private readonly shown = new Map<string, Notification>();

  constructor(onClick: (response: NotificationResponse) => void) {
    this.onClick = onClick;
  }

  show({ identifier, title, body, data }: Pick<NamedRequest, 'identifier' | 'title' | 'body' | 'data'>): void {
    const notification = new Notification(title, { body, tag: identifier, data, icon: NOTIFY_ICON });
    this.shown.set(identifier, notification);
    notification.onclose = () => {
      // Showing an identifier again puts a new notification in the map under the same key. The
      // close event of the old one may come after that and must not remove the new entry.
      if (this.shown.get(identifier) === notification) this.shown.delete(identifier);
    };
    notification.onclick = () => {
      window.focus();
      notification.close();
      this.onClick({ actionIdentifier: DEFAULT_ACTION, identifier, data });
    };
  }

  list(): readonly { readonly identifier: string; readonly data: NamedRequest['data'] }[] {
    return [...this.shown].map(([identifier, { data }]) => ({ identifier, data }));
  }

  dismiss(identifier: string): void {
    this.shown.get(identifier)?.close();
  }
}
