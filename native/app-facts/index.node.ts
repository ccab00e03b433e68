/*
 * Answers the app's facts for the desktop host under Node.js, with the version from the package
 * and the system from the running process.
 */
import { release } from 'node:os';
import { version } from '../../package.json';
import type { AppFacts } from './api';

export const appFacts: AppFacts = {
  platform: 'web',
  appVersion: version,
  buildNumber: null,
  osVersion: `${process.platform} ${release()}`,
  userAgent: '',
  screen: () => null,
  installReferrer: async () => {
    throw new Error('the desktop host is not installed by a store');
  },
  storeTest: () => null,
};
