/**
 * Has the system ask the user what the app may do. What they answered is for whoever uses the ability to find out; a
 * system that can't be asked fails or answers at once.
 */
export interface AppPermissions {
  askForLocation(): Promise<unknown>;
  /** For Bluetooth radios, where the system has a permission of its own for them. */
  askForNearbyDevices(): Promise<unknown>;
}
