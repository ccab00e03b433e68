import type { en } from './en';

/** Every text the app shows, by the keys of the English catalog. */
export type MessageKey = keyof typeof en;

/** Texts take values at "{name}". A pair is worded by its `count`, and every language fills both forms. */
export type CatalogEntry = string | { readonly one: string; readonly other: string };

/** One language. Only English holds every key: what a translation lacks is shown in English. */
export type MessageCatalog = { readonly [Key in MessageKey]?: CatalogEntry };

export type LanguageCode = 'en' | 'de' | 'es' | 'fr' | 'it' | 'ja' | 'pt-BR' | 'tr' | 'ms';

/** Where the texts of every language come from. */
export interface Catalogs {
  /** A language's texts, as far as they are at hand. English always is. */
  texts(language: LanguageCode): MessageCatalog | undefined;
  /** Brings them here; null where they already are. */
  fetch(language: LanguageCode): Promise<void> | null;
}
