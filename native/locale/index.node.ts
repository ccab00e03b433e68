import type { LocaleFacts } from './api';
import { regionOf, regionOfTag } from './region';

export const localeFacts: LocaleFacts = {
  preferredLanguages() {
    const { LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG } = process.env;
    const tags = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || ''].map(tagOf).filter((tag) => tag !== '');
    // Windows has no such variables, and neither has a program that was started from the Dock of a Mac.
    const isOpen = tags.length === 0 && process.platform !== 'linux';
    return isOpen ? [Intl.DateTimeFormat().resolvedOptions().locale] : tags;
  },
  region() {
    const { LC_ALL, LC_MEASUREMENT = '', LC_TIME = '' } = process.env;
    // People who read English where they live measure and write dates as their neighbours do.
    const habits = LC_ALL ? [] : [LC_MEASUREMENT, LC_TIME];
    const regions = habits.map((name) => regionOfTag(tagOf(name)));
    return regions.find((region) => region !== null) ?? regionOf(localeFacts.preferredLanguages());
  },
  setPageLanguage() {},
};

/** "de_AT.UTF-8@euro" is de-AT; "C" and "POSIX" name no language. */
function tagOf(name: string): string {
  const tag = name.replace(/[.@].*$/, '').replaceAll('_', '-');
  return tag === 'POSIX' || tag === 'C' ? '' : tag;
}
