/*
 * Hands React components a translate function bound to the current language. The provider
 * subscribes to the language store, makes a new function when the language changes and passes it
 * down by context, so that its readers draw again. It also reports the language to the page.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useSyncExternalStore } from 'react';
import type { MessageKey } from '../../i18n/catalog';
import { localeFacts } from '../../native/locale';
import { getLanguage, type LanguageCode, type MessageParams, subscribeLanguage, translate } from './language';

/** Translates into the language it was made for. Another language brings another function, and with it a redraw. */
export interface Translate {
  (key: MessageKey, params?: MessageParams): string;
  readonly language: LanguageCode;
}

/**
 * Without a provider above it, a component gets English, whatever the current language is.
 */
const TranslateContext = createContext(translateTo('en'));

export function I18nProvider({ children }: { readonly children: ReactNode }) {
  const language = useSyncExternalStore(subscribeLanguage, getLanguage, getLanguage);
  // Memoized by language, because a new function at each render would redraw the readers of the
  // context although no text had changed.
  const value = useMemo(() => translateTo(language), [language]);
  useEffect(() => localeFacts.setPageLanguage(language), [language]);
  return <TranslateContext value={value}>{children}</TranslateContext>;
}

export function useT(): Translate {
  return useContext(TranslateContext);
}

function translateTo(language: LanguageCode): Translate {
  return Object.assign((key: MessageKey, params?: MessageParams) => translate(language, key, params), { language });
}
