import { systemSettings } from '../native/system-settings';

/** Whether this device can be sent to a page of its settings; without it, leave out the button. */
export const systemSettingsOpen = systemSettings.available;

/** They reject only when not even the app's own page opens, so run them through `detached`. */
export const openAppSettings = systemSettings.openApp;
export const openLocationSettings = systemSettings.openLocation;
export const openBluetoothSettings = systemSettings.openBluetooth;
