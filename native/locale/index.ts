/*
 * Reads languages and region from expo-localization; the first locale that has a region decides.
 */
import { getLocales } from 'expo-localization';
import type { LocaleFacts } from './api';

export const localeFacts: LocaleFacts = {
  preferredLanguages: () => getLocales().map((locale) => locale.languageTag),
  region: () => getLocales().find((locale) => locale.regionCode)?.regionCode ?? null,
  setPageLanguage() {},
};
