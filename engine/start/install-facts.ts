import { type BuildFacts, buildFacts } from '../../foundation/build-facts';
import { appStoreTest } from '../../foundation/reports/store-test';
import type { InstallFacts } from '../features/cloud';

/** "1.2.0 build 34, built-in bundle, linux 6.8.0" */
export function describeBuild({ appVersion, buildNumber, updateId, osVersion }: BuildFacts): string {
  const version = `${appVersion ?? 'unknown version'}${buildNumber === null ? '' : ` build ${buildNumber}`}`;
  return [version, updateId === null ? 'built-in bundle' : `update ${updateId}`, osVersion].join(', ');
}

/** What an install says of itself when it registers at the back-end. */
export function installFacts(): InstallFacts {
  const { platform, appVersion, osVersion, buildNumber, distribution } = buildFacts();
  const facts = { platform, appVersion, osVersion, buildNumber, distribution, testEnvironment: appStoreTest() };
  return Object.fromEntries(Object.entries(facts).filter(([, fact]) => fact !== null));
}
