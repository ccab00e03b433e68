/*
 * Asks Android for the permissions behind sound and Bluetooth links and boils the answers down to
 * one boolean, choosing by API level what to ask for.
 */
import { type Permission, PermissionsAndroid, Platform } from 'react-native';

const { PERMISSIONS, RESULTS } = PermissionsAndroid;

/** From Android 12 on, Bluetooth has permissions of its own. Before, whoever scans could tell where the phone is. */
const BLUETOOTH_API = 31;

export async function requestMicrophone(): Promise<boolean> {
  return (await PermissionsAndroid.request(PERMISSIONS.RECORD_AUDIO)) === RESULTS.GRANTED;
}

export async function requestPairedDevices(): Promise<boolean> {
  if (Number(Platform.Version) < BLUETOOTH_API) return true;
  const { BLUETOOTH_CONNECT, BLUETOOTH_SCAN } = PERMISSIONS;
  // Both are asked for in one go, but connecting alone decides: with connect granted and scan
  // denied, the result is still true.
  const answers = await PermissionsAndroid.requestMultiple([BLUETOOTH_CONNECT, BLUETOOTH_SCAN]);
  return answers[BLUETOOTH_CONNECT] === RESULTS.GRANTED;
}

export async function requestScan(): Promise<boolean> {
  const { BLUETOOTH_CONNECT, BLUETOOTH_SCAN, ACCESS_FINE_LOCATION } = PERMISSIONS;
  // On API 30 location alone decides; from 31 on, one refusal among the two gives false.
  const needed: Permission[] =
    Number(Platform.Version) < BLUETOOTH_API ? [ACCESS_FINE_LOCATION] : [BLUETOOTH_SCAN, BLUETOOTH_CONNECT];
  const answers = await PermissionsAndroid.requestMultiple(needed);
  return needed.every((permission) => answers[permission] === RESULTS.GRANTED);
}
