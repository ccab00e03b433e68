import { notificationAccess } from '../../engine/notifications/access';
import { t } from '../../foundation/locale/language';
import { noticeDialog } from '../../ui';

/** Asks for leave to notify. A browser that refused it once asks nobody again, so this says where it can be given. */
export async function mayNotify(): Promise<boolean> {
  if (await notificationAccess.requestNotificationPermission()) return true;
  if (notificationAccess.browserNotificationPermission() === 'denied') {
    noticeDialog({ title: t('messagesSettings.notify.title'), body: t('messagesSettings.notify.blocked') });
  }
  return false;
}
