/*
 * Answers the app's facts for a browser page, with the version from the package.
 */
import { version } from '../../package.json';
import type { AppFacts } from './api';

export const appFacts: AppFacts = {
  platform: 'web',
  appVersion: version,
  buildNumber: null,
  osVersion: null,
  userAgent: navigator.userAgent,
  // The name inside is the browser's global `screen`, not this method.
  screen: () => screen,
  installReferrer: async () => {
    throw new Error('a page is not installed by a store');
  },
  storeTest: () => null,
};
