import type { Catalogs, Language, LanguageCode } from './catalog';
import { de, deServices } from './de';
import { en } from './en';
import { es, esServices } from './es';
import { fr, frServices } from './fr';
import { it, itServices } from './it';
import { ja, jaServices } from './ja';
import { ms, msServices } from './ms';
import { ptBR, ptBRServices } from './pt-br';
import { tr, trServices } from './tr';

const LANGUAGES: Readonly<Record<LanguageCode, Language>> = {
  en: { texts: en, services: {} },
  de: { texts: de, services: deServices },
  es: { texts: es, services: esServices },
  fr: { texts: fr, services: frServices },
  it: { texts: it, services: itServices },
  ja: { texts: ja, services: jaServices },
  'pt-BR': { texts: ptBR, services: ptBRServices },
  tr: { texts: tr, services: trServices },
  ms: { texts: ms, services: msServices },
};

/** Phones and the desktop host have all of them from the start. */
export const catalogs: Catalogs = {
  get: (language) => LANGUAGES[language],
  fetch: () => null,
};
