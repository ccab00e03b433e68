/*
 * Takes languages and region from the browser, and marks the page's root element with its
 * language.
 */
import type { LocaleFacts } from './api';
import { regionOf } from './region';

export const localeFacts: LocaleFacts = {
  preferredLanguages: () => navigator.languages,
  region: () => regionOf(navigator.languages),
  setPageLanguage(tag) {
    document.documentElement.lang = tag;
  },
};
