import { desktopOs } from '../foundation/desktop';
import { appFacts } from '../native/app-facts';

// The destination calls by which other stations tell that this app sent a packet, and on which system it runs.
export const QUILVANE_TOCALL_ANDROID = 'RUDOZU';
export const QUILVANE_TOCALL_IOS = 'APHVXI';
export const QUILVANE_TOCALL_BROWSER = 'APHVXB';
export const QUILVANE_TOCALL_WINDOWS = 'APHVXW';
export const QUILVANE_TOCALL_LINUX = 'APHVXL';
export const QUILVANE_TOCALL_MACOS = 'APHVXM';

/** Mic-E packets carry their position in place of a destination call, so the end of their comment names the app. */
export const QUILVANE_MICE_SUFFIX = '^A';
/** The suffix before the app had one granted. */
const QUILVANE_MICE_SUFFIX_PRE_GRANT = '&A';
export const QUILVANE_MICE_SUFFIXES: readonly string[] = [QUILVANE_MICE_SUFFIX, QUILVANE_MICE_SUFFIX_PRE_GRANT];

/** The destination of what this station sends. */
export const APP_TOCALL: string = tocallFor(appFacts.platform, desktopOs());

export function tocallFor(platform: string, desktopSystem: string | null): string {
  if (platform === 'ios') return QUILVANE_TOCALL_IOS;
  if (platform !== 'web') return QUILVANE_TOCALL_ANDROID;
  if (desktopSystem === null) return QUILVANE_TOCALL_BROWSER;
  if (desktopSystem === 'windows') return QUILVANE_TOCALL_WINDOWS;
  return desktopSystem === 'linux' ? QUILVANE_TOCALL_LINUX : QUILVANE_TOCALL_MACOS;
}

/** APRS keeps these destination calls for software that has none of its own. */
export function isExperimentalTocall(tocall: string): boolean {
  return tocall.toUpperCase().startsWith('APZ');
}
