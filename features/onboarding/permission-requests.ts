import { backgroundLink } from '../../engine/background/background-link';
import { notificationAccess } from '../../engine/notifications/access';
import { soon } from '../../foundation/time/soon';
import { appPermissions } from '../../native/app-permissions';

/** A question that nobody answers must not keep the next one waiting. */
const LOCATION_WAIT_MS = 30_000;

/** Has the system ask one thing after the other. Whatever the answers are, the first run goes on. */
export async function requestOnboardingPermissions(nearby = true): Promise<void> {
  // A browser asks about notifications only right after a press.
  const pressCounts = notificationAccess.browserNotificationPermission() !== null;
  if (pressCounts) await settled(notificationAccess.requestNotificationPermission());
  await soon(settled(appPermissions.askForLocation()), LOCATION_WAIT_MS);
  if (!pressCounts) await settled(notificationAccess.requestNotificationPermission());
  if (nearby) await settled(appPermissions.askForNearbyDevices());
}

export async function requestOnboardingBatteryExemption(): Promise<void> {
  if (backgroundLink.isIgnoringBatteryOptimizations() !== false) return;
  await settled(backgroundLink.requestIgnoreBatteryOptimizations());
}

async function settled(request: Promise<unknown>): Promise<void> {
  await request.catch(() => {});
}
