import type { MessageKey } from '../../i18n/catalog';
import { en } from '../../i18n/en';
import { getLanguage, t } from './language';

/**
 * What the station says of a failure, in the language of the page. It says it in English, as its journals keep it, and
 * is understood by those texts. What few operators meet has no translation and stays as it was said.
 */
export function problemText(english: string): string {
  if (getLanguage() === 'en') return english;
  for (const [key, pattern] of PROBLEMS) {
    const said = pattern.exec(english);
    if (said) return t(key, said.groups);
  }
  return english;
}

const PROBLEMS = Object.entries(en).flatMap(([key, text]): [MessageKey, RegExp][] =>
  key.startsWith('problem.') ? [[key as MessageKey, patternOf(String(text))]] : [],
);

/** Finds the text with any values at its places. Details behind a dash are told in English alone. */
function patternOf(text: string): RegExp {
  const literal = text.replace(/[.()]/g, '\\$&');
  return new RegExp(`^${literal.replace(/\{(\w+)\}/g, '(?<$1>.+)')}(?: — .+)?$`);
}
