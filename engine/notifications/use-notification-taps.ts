import { useEffect, useState, useSyncExternalStore } from 'react';
import { appFront } from '../../native/app-front';
import { useSnapshot } from '../../seam/use-snapshot';
import type { NotificationTap } from './api';
import type { NotificationTaps } from './taps';
import { showStationNotices } from './window-notices';

/** Joins this window to the station's notifications: it leads where a clicked one does, and shows them if it has to. */
export function useNotificationTaps(taps: NotificationTaps, follow: (tap: NotificationTap) => void): void {
  const waiting = useSnapshot(taps.waiting);
  const [openedFor] = useState(waiting);
  const isInFront = useSyncExternalStore(appFront.watch, appFront.isInFront, appFront.isInFront);
  const hasFocus = useSyncExternalStore(appFront.watchFocus, appFront.hasFocus, appFront.hasFocus);
  // Of several windows, the one that the user looks at follows. Where the system opens a page for the click, one that
  // lies behind other windows must leave it to that. By the time that one has loaded, its user may work elsewhere again.
  const canFollow = waiting?.fromSystem && waiting !== openedFor ? hasFocus : isInFront;
  useEffect(() => {
    if (!waiting || !canFollow) return;
    taps.take(waiting.id).then(
      (isOurs) => isOurs && follow(waiting.tap),
      // A window that has lost its station leads nowhere.
      () => {},
    );
  }, [taps, waiting, canFollow, follow]);
  useEffect(showStationNotices, []);
}
