import type { AppPermissions } from './api';

export const appPermissions: AppPermissions = {
  // A browser asks when somebody wants to know where they are.
  askForLocation: () => new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject)),
  // It asks when a device is being chosen.
  askForNearbyDevices: async () => {},
};
