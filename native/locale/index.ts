import { getLocales } from 'expo-localization';
import type { LocaleFacts } from './api';

export const localeFacts: LocaleFacts = {
  preferredLocales: () => getLocales().map((locale) => ({ tag: locale.languageTag, region: locale.regionCode })),
  setPageLanguage() {},
};
