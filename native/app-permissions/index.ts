/*
 * Asks for the location through Expo's module, and leaves nearby devices to the platform's own
 * file.
 */
import { requireOptionalNativeModule } from 'expo';
import type { AppPermissions } from './api';
import { askForNearbyDevices } from './nearby-devices';

interface LocationModule {
  requestForegroundPermissionsAsync(): Promise<unknown>;
}

export const appPermissions: AppPermissions = {
  // Without the module this resolves to undefined and nobody is asked.
  askForLocation: async () =>
    requireOptionalNativeModule<LocationModule>('ExpoLocation')?.requestForegroundPermissionsAsync(),
  askForNearbyDevices,
};
