import type { AppConfig } from '../../config/app-config';
import type { BackgroundLink } from './api';

/** Whether the phone's service runs on while somebody looks at the app, so that beacons lose no fix in between. */
export function keepServiceInFront(
  { canHoldGps }: Pick<BackgroundLink, 'canHoldGps'>,
  { emergencyActive, backgroundRunning, beaconing }: AppConfig,
): boolean {
  return canHoldGps && (emergencyActive || (backgroundRunning && beaconing));
}
