import { expect, test } from 'vitest';
import { LANGUAGE_CODES } from '../foundation/locale/language';
import type { CatalogEntry, LanguageCode } from './catalog';
import { catalogs } from './catalogs';
import { en } from './en';

const ENGLISH = new Map<string, CatalogEntry>(Object.entries(en));

test.each(LANGUAGE_CODES)('%s fits into the places that English was written for', (language) => {
  const unlike = textsOf(language).filter(([key, entry]) => shape(entry) !== shape(ENGLISH.get(key)));
  expect(unlike).toEqual([]);
});

test.each(LANGUAGE_CODES)('%s has most of the texts', (language) => {
  expect(textsOf(language).length).toBeGreaterThan(ENGLISH.size * 0.9);
});

function textsOf(language: LanguageCode): [string, CatalogEntry][] {
  return Object.entries(catalogs.get(language)?.texts ?? {});
}

/** What code and screens rely on in an entry: its forms, their values in any order, the blanks at its ends, its lines. */
function shape(entry: CatalogEntry | undefined): string {
  if (entry === undefined) return 'no such key';
  if (typeof entry !== 'string') return `one ${shape(entry.one)} other ${shape(entry.other)}`;
  const [before, after] = [/^ */, / *$/].map((edge) => edge.exec(entry)?.[0].length);
  const values = (entry.match(/\{\w*\}/g) ?? []).sort();
  return JSON.stringify([before, values, entry.split('\n').length, after, entry.trim() !== '']);
}
