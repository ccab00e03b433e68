import { router } from 'expo-router';
import { useCallback } from 'react';
import type { NotificationTap } from '../engine/notifications/api';
import { useNotificationTaps } from '../engine/notifications/use-notification-taps';
import { useStation } from '../engine/use-station';
import { routeForThread, threadRowRoute } from '../messaging/thread-routes';
import { openExternal } from '../ui/external-links';
import { useOpenTab } from '../ui/navigation/open-tab';
import { tabOfHref } from '../ui/navigation/tabs';
import { isBuilt } from '../ui/navigation/unbuilt';

/** Shows, in this window, where a clicked notification leads. */
export function FollowNotifications(): null {
  const { notificationTaps } = useStation();
  const openTab = useOpenTab();
  const follow = useCallback(
    (tap: NotificationTap) => {
      if ('url' in tap) {
        void openExternal(tap.url);
        return;
      }
      const target = tap.route ?? (tap.threadId === null ? null : screenOf(tap.threadId));
      if (target === null) return;
      if (tabOfHref(target) === null) router.push(target);
      else openTab(target);
    },
    [openTab],
  );
  useNotificationTaps(notificationTaps, follow);
  return null;
}

/** Services are read as conversations for as long as their own screens aren't built. */
function screenOf(threadId: string): string {
  const route = routeForThread(threadId);
  return isBuilt(route) ? route : threadRowRoute(threadId);
}
