import { Linking, Platform } from 'react-native';
import type { SystemSettings } from './api';

export const systemSettings: SystemSettings = {
  available: Platform.OS === 'android',
  openApp: () => Linking.openSettings(),
  openLocation: () => openPage('android.settings.LOCATION_SOURCE_SETTINGS'),
  openBluetooth: () => openPage('android.settings.BLUETOOTH_SETTINGS'),
};

async function openPage(intent: string): Promise<void> {
  try {
    await Linking.sendIntent(intent);
  } catch {
    // Some makers leave the page out; the app's own one is always there.
    await Linking.openSettings();
  }
}
