import { desktopBundleId } from '../foundation/desktop';
import { appDistribution, type Distribution } from '../foundation/distribution';
import { storeTestEnvironment } from '../foundation/store-test';
import { appFacts } from '../native/app-facts';
import type { InstallFacts } from './features/cloud';

/** What the running build says of itself, in log lines and to the back-end. */
export interface BuildFacts {
  readonly appVersion: string | null;
  readonly buildNumber: string | null;
  /** The downloaded bundle that runs; null for the one that came with the app. */
  readonly updateId: string | null;
  readonly platform: string;
  /** Begins with the system's name. */
  readonly osVersion: string | null;
  readonly distribution: Distribution;
}

export function buildFacts(): BuildFacts {
  const { appVersion, buildNumber, platform, osVersion } = appFacts;
  return {
    appVersion,
    buildNumber,
    updateId: desktopBundleId(),
    platform,
    osVersion,
    distribution: appDistribution(),
  };
}

/** "1.2.0 build 34, built-in bundle, linux 6.8" */
export function describeBuild({ appVersion, buildNumber, updateId, osVersion }: BuildFacts): string {
  const version = `${appVersion ?? 'unknown version'}${buildNumber === null ? '' : ` build ${buildNumber}`}`;
  const bundle = updateId === null ? 'built-in bundle' : `update ${updateId}`;
  return [version, bundle, osVersion].filter((part) => part !== null).join(', ');
}

/** What an install says of itself when it registers at the back-end. */
export function installFacts(): InstallFacts {
  const { platform, appVersion, osVersion, buildNumber, distribution } = buildFacts();
  const facts = { platform, appVersion, osVersion, buildNumber, distribution, testEnvironment: storeTestEnvironment() };
  return Object.fromEntries(Object.entries(facts).filter(([, fact]) => fact !== null));
}
