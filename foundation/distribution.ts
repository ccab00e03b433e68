/*
 * Names a build's origin: one function gathers the platform and build facts, the other decides
 * from its arguments alone.
 */
import { appFacts } from '../native/app-facts';
import { IS_DEVELOPMENT, SIDELOAD_SETTING } from './build-settings';
import { desktopInfo } from './desktop';

/** How the running build came to its user. */
export type Distribution = 'desktop' | 'web' | 'development' | 'sideload' | 'store';

export function appDistribution(): Distribution {
  return distributionOf(appFacts.platform, desktopInfo() !== null, IS_DEVELOPMENT, SIDELOAD_SETTING);
}

export function distributionOf(
  platform: string,
  desktop: boolean,
  development: boolean,
  sideloadSetting: string | undefined,
): Distribution {
  // The order matters: a desktop app whose platform reads 'web' still counts as desktop, and a
  // development build ignores the sideload setting.
  if (desktop) return 'desktop';
  if (platform === 'web') return 'web';
  if (development) return 'development';
  return sideloadSetting === '1' ? 'sideload' : 'store';
}
