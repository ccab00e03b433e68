import { desktopInfo, invoke } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { systemTiming, type Timing } from '../../foundation/time/timing';
import type { AppFront } from '../../native/app-front/api';
import { Published, type Snapshot } from '../../seam/service';
import type { Notifications, NotificationTap } from './api';

/** Whoever clicked a notification has gone on to something else by then. */
const TAP_HELD_MS = 60_000;

interface WaitingTap {
  readonly id: number;
  readonly tap: NotificationTap;
  /** It was the system's notification, so the system opens a page for it unless somebody works in one. */
  readonly fromSystem: boolean;
}

/** Clicked notifications, for the window that shows where they lead. */
export interface NotificationTaps {
  /** The last click, until a window has followed it. */
  readonly waiting: Snapshot<WaitingTap | null>;
  /** True for the one window that is to follow it. */
  take(id: number): Promise<boolean>;
}

export function notificationTaps(
  notifications: Pick<Notifications, 'onNotificationTap'>,
  front: Pick<AppFront, 'hasFocus'>,
  timing: Timing = systemTiming,
): NotificationTaps {
  const waiting = new Published<WaitingTap | null>(null);
  let taps = 0;
  notifications.onNotificationTap((tap) => {
    const id = ++taps;
    const fromSystem = desktopInfo()?.notices === 'system';
    waiting.set({ id, tap, fromSystem });
    timing.setTimeout(() => {
      if (waiting.get()?.id !== id) return;
      waiting.set(null);
      noteApp('notify', 'a notification click went unanswered: the app was not ready in time');
    }, TAP_HELD_MS);
    // A page can't bring itself to the front, but the system can open a new one there. One without the focus may lie
    // behind other windows.
    if (fromSystem && !front.hasFocus()) detached('notify.openPage', invoke('open_page'));
  });
  return {
    waiting,
    async take(id) {
      if (waiting.get()?.id !== id) return false;
      waiting.set(null);
      return true;
    },
  };
}
