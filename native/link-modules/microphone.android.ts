/*
 * Asks Android for the microphone; any answer but "granted" gives false.
 */
import { PermissionsAndroid } from 'react-native';

export async function requestMicrophone(): Promise<boolean> {
  const answer = await PermissionsAndroid.request(PermissionsAndroid.PERMISSIONS.RECORD_AUDIO);
  return answer === PermissionsAndroid.RESULTS.GRANTED;
}
