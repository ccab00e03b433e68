/** Ends the comment of the Mic-E packets that the station sends, and names the app in them. */
export const QUILVANE_MICE_SUFFIX = '^A';
/** The suffix before the app had one granted. */
const QUILVANE_MICE_SUFFIX_PRE_GRANT = '&A';
export const QUILVANE_MICE_SUFFIXES: readonly string[] = [QUILVANE_MICE_SUFFIX, QUILVANE_MICE_SUFFIX_PRE_GRANT];

/** APRS keeps these destination calls for software that has none of its own. */
export function isExperimentalTocall(tocall: string): boolean {
  return tocall.toUpperCase().startsWith('APZ');
}
