/*
 * Reads the app's facts on a phone: version and build once at import, the screen size and the
 * store test anew at each call.
 */
import { requireOptionalNativeModule } from 'expo';
import { getInstallReferrerAsync, nativeApplicationVersion, nativeBuildVersion } from 'expo-application';
import { Dimensions, Platform } from 'react-native';
import type { AppFacts } from './api';

interface StoreTestModule {
  environment(): string;
}

export const appFacts: AppFacts = {
  platform: Platform.OS === 'ios' ? 'ios' : 'android',
  appVersion: nativeApplicationVersion,
  buildNumber: nativeBuildVersion,
  osVersion: `${Platform.OS} ${Platform.Version}`,
  userAgent: '',
  screen: () => Dimensions.get('screen'),
  installReferrer: () => getInstallReferrerAsync(),
  // A build without the module answers null here instead of failing.
  storeTest: () => requireOptionalNativeModule<StoreTestModule>('AprsStoreTest')?.environment() ?? null,
};
