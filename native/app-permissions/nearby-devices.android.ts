import { PermissionsAndroid, Platform } from 'react-native';

/** Android 12. Before it, Bluetooth came with the location. */
const PERMISSION_SINCE = 31;

export async function askForNearbyDevices(): Promise<void> {
  if (Number(Platform.Version) < PERMISSION_SINCE) return;
  const { BLUETOOTH_CONNECT, BLUETOOTH_SCAN } = PermissionsAndroid.PERMISSIONS;
  await PermissionsAndroid.requestMultiple([BLUETOOTH_CONNECT, BLUETOOTH_SCAN]);
}
