/*
 * Turns a tap on a notification into a move: a web address is opened externally, while a route or
 * a thread opens in this window.
 */
import { router } from 'expo-router';
import { useCallback } from 'react';
import type { NotificationTap } from '../engine/notifications/api';
import { useNotificationTaps } from '../engine/notifications/use-notification-taps';
import { useStation } from '../engine/use-station';
import { routeForThread } from '../messaging/thread-routes';
import { openExternal } from '../ui/help/external-links';
import { useOpenTab } from '../ui/navigation/open-tab';
import { tabOfHref } from '../ui/navigation/tabs';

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
      // A route in the tap wins over its thread; with neither, the tap leads nowhere.
      const target = tap.route ?? (tap.threadId === null ? null : routeForThread(tap.threadId));
      if (target === null) return;
      // Targets that belong to no tab are pushed, so going back returns to the screen before.
      if (tabOfHref(target) === null) router.push(target);
      else openTab(target);
    },
    [openTab],
  );
  useNotificationTaps(notificationTaps, follow);
  return null;
}
