import type { Catalogs, Language, LanguageCode } from './catalog';
import { en } from './en';

const here = new Map<LanguageCode, Language>([['en', { texts: en, services: {} }]]);

const ELSEWHERE: Readonly<Record<Exclude<LanguageCode, 'en'>, () => Promise<Language>>> = {
  de: () => import('./de').then(({ de, deServices }) => ({ texts: de, services: deServices })),
  es: () => import('./es').then(({ es, esServices }) => ({ texts: es, services: esServices })),
  fr: () => import('./fr').then(({ fr, frServices }) => ({ texts: fr, services: frServices })),
  it: () => import('./it').then(({ it, itServices }) => ({ texts: it, services: itServices })),
  ja: () => import('./ja').then(({ ja, jaServices }) => ({ texts: ja, services: jaServices })),
  'pt-BR': () => import('./pt-br').then(({ ptBR, ptBRServices }) => ({ texts: ptBR, services: ptBRServices })),
  tr: () => import('./tr').then(({ tr, trServices }) => ({ texts: tr, services: trServices })),
  ms: () => import('./ms').then(({ ms, msServices }) => ({ texts: ms, services: msServices })),
};

/** A language has some 450 kB of texts, so a page gets only the one that it speaks. */
export const catalogs: Catalogs = {
  get: (language) => here.get(language),
  fetch(language) {
    if (language === 'en' || here.has(language)) return null;
    return ELSEWHERE[language]().then((brought) => void here.set(language, brought));
  },
};
