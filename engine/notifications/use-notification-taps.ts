import { useEffect, useSyncExternalStore } from 'react';
import { appFront } from '../../native/app-front';
import { useSnapshot } from '../../seam/use-snapshot';
import type { NotificationTap } from './api';
import type { NotificationTaps } from './taps';
import { showStationNotices } from './window-notices';

/** Joins this window to the station's notifications: it leads where a clicked one does, and shows them if it has to. */
export function useNotificationTaps(taps: NotificationTaps, follow: (tap: NotificationTap) => void): void {
  const waiting = useSnapshot(taps.waiting);
  // Of several windows, the one that the user looks at follows.
  const isInFront = useSyncExternalStore(appFront.watch, appFront.isInFront, appFront.isInFront);
  useEffect(() => {
    if (!waiting || !isInFront) return;
    taps.take(waiting.id).then(
      (isOurs) => isOurs && follow(waiting.tap),
      // A window that has lost its station leads nowhere.
      () => {},
    );
  }, [taps, waiting, isInFront, follow]);
  useEffect(showStationNotices, []);
}
