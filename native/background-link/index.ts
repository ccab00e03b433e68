/*
 * Offers Android the background service and a way to end location tasks; other platforms get null.
 */
import { requireOptionalNativeModule } from 'expo';
import { Platform } from 'react-native';
import type { BackgroundLinkModule, BackgroundPlatform } from './api';

interface LocationModule {
  hasStartedLocationUpdatesAsync(task: string): Promise<boolean>;
  stopLocationUpdatesAsync(task: string): Promise<void>;
}

/**
 * The service is looked up once, at import, and may itself be null.
 */
export const backgroundPlatform: BackgroundPlatform | null =
  Platform.OS === 'android'
    ? { service: requireOptionalNativeModule<BackgroundLinkModule>('AprsBackgroundLink'), stopLocationTask }
    : null;

async function stopLocationTask(name: string): Promise<void> {
  if (!requireOptionalNativeModule('ExpoTaskManager')) return;
  const location = requireOptionalNativeModule<LocationModule>('ExpoLocation');
  // Stops only a task that is registered; without the location module the question gives
  // undefined, and nothing happens.
  if (await location?.hasStartedLocationUpdatesAsync(name)) await location?.stopLocationUpdatesAsync(name);
}
