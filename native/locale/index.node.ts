import type { LocaleFacts } from './api';
import { localeOfTag } from './tag';

export const localeFacts: LocaleFacts = {
  preferredLocales() {
    const { LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG } = process.env;
    const names = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || ''];
    const locales = names.map((name) => localeOfTag(tagOf(name))).filter((locale) => locale !== null);
    // Windows has no such variables, and neither has a program that was started from the Dock of a Mac.
    const ofSystem = process.platform === 'linux' ? null : localeOfTag(Intl.DateTimeFormat().resolvedOptions().locale);
    return locales.length === 0 && ofSystem !== null ? [ofSystem] : locales;
  },
  setPageLanguage() {},
};

/** "de_AT.UTF-8@euro" is de-AT; "C" and "POSIX" name no language. */
function tagOf(name: string): string {
  const tag = name.replace(/[.@].*$/, '').replaceAll('_', '-');
  return tag === 'POSIX' ? '' : tag;
}
