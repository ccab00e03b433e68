import type { Catalogs, LanguageCode, MessageCatalog } from './catalog';
import { de } from './de';
import { en } from './en';
import { es } from './es';
import { fr } from './fr';
import { it } from './it';
import { ja } from './ja';
import { ms } from './ms';
import { ptBR } from './pt-br';
import { tr } from './tr';

const CATALOGS: Readonly<Record<LanguageCode, MessageCatalog>> = { en, de, es, fr, it, ja, 'pt-BR': ptBR, tr, ms };

/** Phones and the desktop host have all of them from the start. */
export const catalogs: Catalogs = {
  texts: (language) => CATALOGS[language],
  fetch: () => null,
};
