/** On iOS the system asks by itself when the app first looks for devices. */
export async function askForNearbyDevices(): Promise<void> {}
