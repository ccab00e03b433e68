import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { notificationAccess } from '../../../engine/notifications/access';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { appFront } from '../../../native/app-front';
import { NavRow, SettingsGroup } from '../../../ui';

const DETAILS = {
  granted: 'messagesSettings.notify.on',
  denied: 'messagesSettings.notify.blocked',
  default: 'messagesSettings.notify.off',
} as const;

/** Whether the browser shows this station's notifications, where that is the browser's to decide. */
export function BrowserNotificationsCard() {
  const t = useT();
  const [permission, setPermission] = useState(notificationAccess.browserNotificationPermission);
  const look = useCallback(() => setPermission(notificationAccess.browserNotificationPermission()), []);
  useFocusEffect(
    useCallback(() => {
      look();
      // The browser's site settings are a page of their own, so the answer may be another one when this page is back.
      return appFront.watch(look);
    }, [look]),
  );
  if (permission === null) return null;
  return (
    <SettingsGroup title={t('messagesSettings.notify.title')} detail={t(DETAILS[permission])}>
      {permission === 'default' && (
        <NavRow
          title={t('messagesSettings.notify.turnOn')}
          onPress={() =>
            detached('settings.notifications', notificationAccess.requestNotificationPermission().finally(look))
          }
        />
      )}
    </SettingsGroup>
  );
}
