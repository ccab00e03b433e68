import { appFacts } from '../native/app-facts';
import { scriptUpdates } from '../native/script-updates';
import { describeBrowser, describeDesktop } from './browser-client';
import { desktopBundleId, desktopInfo, desktopOs } from './desktop';
import { appDistribution, type Distribution } from './distribution';

/** What reports tell about the running build. */
export interface BuildFacts {
  readonly appVersion: string | null;
  readonly buildNumber: string | null;
  readonly runtimeVersion: string | null;
  /** The downloaded bundle that runs; null for the one that came with the app. */
  readonly updateId: string | null;
  readonly channel: string | null;
  readonly isEmbedded: boolean;
  readonly platform: AnalyticsPlatform;
  /** "android 35", "linux 6.8.0"; on a page, what its user agent says. */
  readonly osVersion: string;
  readonly distribution: Distribution;
}

export function buildFacts(): BuildFacts {
  const { appVersion, buildNumber, platform, osVersion, userAgent } = appFacts;
  const host = desktopInfo();
  const { running } = scriptUpdates;
  const updateId = desktopBundleId() ?? running.id;
  return {
    appVersion,
    buildNumber,
    runtimeVersion: running.runtimeVersion,
    updateId,
    channel: running.channel,
    isEmbedded: updateId === null,
    platform: analyticsPlatform(platform, desktopOs()),
    osVersion: osVersion ?? (host ? describeDesktop(host, userAgent) : describeBrowser(userAgent)),
    distribution: appDistribution(),
  };
}

const ANALYTICS_PLATFORMS = ['android', 'ios', 'web', 'windows', 'linux', 'macos'] as const;
export type AnalyticsPlatform = (typeof ANALYTICS_PLATFORMS)[number];

/** The desktop host runs what a page runs, and counts as its system. */
export function analyticsPlatform(platform: string, os: string | null): AnalyticsPlatform {
  if (platform === 'ios') return 'ios';
  if (platform !== 'web') return 'android';
  return ANALYTICS_PLATFORMS.find((name) => name === os) ?? 'web';
}
