import type { Catalogs, LanguageCode, MessageCatalog } from './catalog';
import { en } from './en';

const here = new Map<LanguageCode, MessageCatalog>([['en', en]]);

const ELSEWHERE: Readonly<Record<Exclude<LanguageCode, 'en'>, () => Promise<MessageCatalog>>> = {
  de: async () => (await import('./de')).de,
  es: async () => (await import('./es')).es,
  fr: async () => (await import('./fr')).fr,
  it: async () => (await import('./it')).it,
  ja: async () => (await import('./ja')).ja,
  'pt-BR': async () => (await import('./pt-br')).ptBR,
  tr: async () => (await import('./tr')).tr,
  ms: async () => (await import('./ms')).ms,
};

/** A language has some 400 kB of texts, so a page gets only the one that it speaks. */
export const catalogs: Catalogs = {
  texts: (language) => here.get(language),
  fetch(language) {
    if (language === 'en' || here.has(language)) return null;
    return ELSEWHERE[language]().then((texts) => void here.set(language, texts));
  },
};
