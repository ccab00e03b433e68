import type { en } from './en';

/** Every text the app shows, by the keys of the English catalog. */
export type MessageKey = keyof typeof en;

/** Texts take values at "{name}". A pair is worded by its `count`, and every language fills both forms. */
export type CatalogEntry = string | { readonly one: string; readonly other: string };

/** One language. Only English holds every key: what a translation lacks is shown in English. */
export type MessageCatalog = { readonly [Key in MessageKey]?: CatalogEntry };

/**
 * What the services of the directory say of themselves, by their English texts: their descriptions are data, which also
 * comes from files. A text that isn't here is shown as it was written.
 */
export type ServiceTexts = Readonly<Record<string, string>>;

/** All that a language brings. */
export interface Language {
  readonly texts: MessageCatalog;
  readonly services: ServiceTexts;
}

export type LanguageCode = 'en' | 'de' | 'es' | 'fr' | 'it' | 'ja' | 'pt-BR' | 'tr' | 'ms';

/** Where the texts of every language come from. */
export interface Catalogs {
  /** A language, as far as it is at hand. English always is. */
  get(language: LanguageCode): Language | undefined;
  /** Brings it here; null where it already is. */
  fetch(language: LanguageCode): Promise<void> | null;
}
