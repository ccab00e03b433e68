import type { LocaleFacts } from './api';
import { localeOfTag } from './tag';

export const localeFacts: LocaleFacts = {
  preferredLocales: () => navigator.languages.map(localeOfTag).filter((locale) => locale !== null),
  setPageLanguage(tag) {
    document.documentElement.lang = tag;
  },
};
