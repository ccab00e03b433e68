import { createNotifications } from '../../../engine/notifications/notifications';
import { loadNotifications } from '../../../engine/notifications/platform';
import { captureCrash } from '../../../foundation/reports/crash-reports';
import { definePushTask, systemShowsPushes } from '../../../native/push-task';
import { handleIosWake, handlePush, takePushInFront } from './push-handling';
import { PUSH_WAKE_TASK } from './push-registration';

/** A push may start a phone's script without a window, so this has to be known before anything else runs. */
export function registerPushTask(): void {
  const notices = createNotifications(loadNotifications());
  notices.push.setForegroundPushHandler(takePushInFront);
  const handle = systemShowsPushes ? handleIosWake : handlePush;
  definePushTask(PUSH_WAKE_TASK, async (push) => {
    try {
      await handle(push, notices);
    } catch (error) {
      captureCrash(error, 'nonfatal', { where: 'push.task' });
    }
  });
}
