import { invoke, isDesktop, listen } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { desktopToastData, desktopToastResponse } from './desktop-back-end';
import { PageNotifications } from './page-notifications';

/** What the desktop host asks its windows to show. */
interface WindowNotice {
  readonly title: string;
  readonly body: string;
  readonly data: string;
}

/**
 * Shows the notifications that the desktop host can't get the system to show, in one of its windows. Several windows
 * show the same one, which the browser puts together. Answers how to end that.
 */
export function showStationNotices(): () => void {
  if (!isDesktop() || !('Notification' in globalThis)) return () => {};
  const onPage = new PageNotifications((response) =>
    detached('notify.clicked', invoke('notification_clicked', { data: desktopToastData(response) })),
  );
  const listening = listen('notification-to-show', (event) => {
    const { title, body, data } = event as WindowNotice;
    const carried = desktopToastResponse(data);
    if (carried && Notification.permission === 'granted') onPage.show({ ...carried, title, body });
  });
  detached('notify.listen', listening);
  return () => {
    listening.then(
      (end) => end(),
      () => {},
    );
  };
}
