/*
 * Puts Expo's location service behind the app's own interface and looks up the app's own native
 * module, which may be absent. Most calls go straight through; permission answers and the accuracy
 * in the options are translated on the way.
 */
import { requireOptionalNativeModule } from 'expo';
import * as Expo from 'expo-location';
import {
  ACCURACIES,
  type AprsLocationModule,
  type LocationOptions,
  type LocationPermission,
  type PlatformLocation,
} from './api';

/** Null on a machine that can't tell where it is. */
export const platformLocation: PlatformLocation | null = {
  getForegroundPermissions: async () => permission(await Expo.getForegroundPermissionsAsync()),
  requestForegroundPermissions: async () => permission(await Expo.requestForegroundPermissionsAsync()),
  getBackgroundPermissions: async () => permission(await Expo.getBackgroundPermissionsAsync()),
  requestBackgroundPermissions: async () => permission(await Expo.requestBackgroundPermissionsAsync()),
  hasServicesEnabled: Expo.hasServicesEnabledAsync,
  getProviderStatus: Expo.getProviderStatusAsync,
  getLastKnownPosition: () => Expo.getLastKnownPositionAsync(),
  getCurrentPosition: (options) => Expo.getCurrentPositionAsync(expoOptions(options)),
  watchPosition: (options, onFix) => Expo.watchPositionAsync(expoOptions(options), onFix),
  watchHeading: (onHeading) => Expo.watchHeadingAsync(onHeading),
};

/** Null in a build without it, as on every iPhone. */
export const aprsLocation: AprsLocationModule | null = requireOptionalNativeModule<AprsLocationModule>('AprsLocation');

/**
 * Passes on just the four fields of the interface. The template turns Expo's enum member into its
 * text, which fits the union of literals.
 */
function permission({ status, granted, canAskAgain, expires }: Expo.PermissionResponse): LocationPermission {
  return { status: `${status}`, granted, canAskAgain, expires };
}

/** There the accuracies are numbers from 1. */
function expoOptions({ accuracy, ...options }: LocationOptions): Expo.LocationOptions {
  // "lowest" at index 0 becomes 1, "balanced" 3 and "bestForNavigation" 6, so reordering
  // ACCURACIES would change what Expo is asked for. Without an accuracy the key stays absent.
  return accuracy === undefined ? options : { ...options, accuracy: ACCURACIES.indexOf(accuracy) + 1 };
}
