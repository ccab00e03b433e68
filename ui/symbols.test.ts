/*
 * Pins down how symbols are named, how an overlay picks the table character, and what the search
 * finds in which order. The counts and positions come from the real tables, so adding, moving or
 * recategorising a symbol means updating them here.
 */
import { afterEach, expect, test } from 'vitest';
import { type LanguageCode, setLanguage } from '../foundation/locale/language';
import { allSymbols, groupedSymbols, overlayTableFor, searchSymbols, symbolLabel, symbolShortLabel } from './symbols';

// The language is shared by the whole module, so one left on German would change the names in the
// next test.
afterEach(() => setLanguage('en'));

// "3" with "0" keeps "Circle overlay" in short, because only an ending in brackets is cut off. An
// empty table character reads as the alternate table without an overlay.
test.each<[LanguageCode, string, string, string, string]>([
  ['en', '/', '>', 'Car', 'Car'],
  ['en', '/', 'z', 'Unknown symbol', 'Unknown symbol'],
  ['en', '\\', '>', 'Car (overlay)', 'Car'],
  ['en', 'S', '#', 'Digipeater (S overlay)', 'Digipeater'],
  ['en', '3', '0', 'Circle overlay (3 overlay)', 'Circle overlay'],
  ['en', '', '>', 'Car (overlay)', 'Car'],
  ['de', '/', '>', 'Auto', 'Auto'],
  ['de', '\\', '>', 'Auto (Overlay)', 'Auto'],
  // Only the primary table has this one, so there is no translation under the table that was asked for.
  ['de', '\\', '%', 'DX cluster', 'DX cluster'],
  ['ja', '\\', 'v', 'バン（オーバーレイ）', 'バン'],
])('%s calls the symbol %s%s "%s", in short "%s"', (language, table, code, label, short) => {
  setLanguage(language);
  expect([symbolLabel(table, code), symbolShortLabel(table, code)]).toEqual([label, short]);
});

// An empty overlay takes "#" back to the primary table, but leaves "k" in the alternate one, where
// it is another symbol.
test.each([
  ['/', 'k', 'S', null],
  ['/', '#', '', '/'],
  ['/', '>', '7', '7'],
  ['\\', '#', '', '/'],
  ['\\', 'k', '', '\\'],
  ['S', 'k', '4', '4'],
  ['\\', 'k', 's', null],
  ['\\', 'k', 'SS', null],
])('%s%s with the overlay "%s" gets the table %s', (table, code, overlay, result) => {
  expect(overlayTableFor(table, code, overlay)).toBe(result);
});

const found = (query: string) => searchSymbols(query).map(({ table, code }) => table + code);

test('a search finds names, keywords and whole categories, in English and in the language shown', () => {
  expect(found(' CAR ')).toEqual(['/>', '\\>']);
  expect(found('storm')).toEqual(['/@', '\\T', '\\y']);
  expect(found('weather')).toHaveLength(31);
  // Categories without a match are left out, not returned empty.
  expect(groupedSymbols('storm').map(({ category, symbols }) => [category, symbols.length])).toEqual([['weather', 3]]);
  expect(groupedSymbols('nothing like it')).toEqual([]);
  setLanguage('de');
  expect(found('polizeiwache')).toEqual(['/!']);
  // "vehicles" is the English category name, found while German is shown.
  expect(found('vehicles')).toHaveLength(16);
  setLanguage('tr');
  expect(found('itfaiye aracı')).toEqual(found('İTFAİYE ARACI'));
  expect(found('itfaiye aracı')).toEqual(['/f']);
});

test('symbols are listed by their codes, the "0" of each table first', () => {
  expect(found(' ')).toEqual(allSymbols().map(({ table, code }) => table + code));
  // The primary table has 79 symbols, so index 79 is the first alternate one.
  expect([...found('').slice(0, 3), ...found('').slice(79, 82)]).toEqual(['/0', '/!', '/#', '\\0', '\\!', '\\#']);
  // These add up to 147, which is 79 primary and 68 alternate symbols.
  expect(groupedSymbols().map(({ symbols }) => symbols.length)).toEqual([16, 6, 25, 18, 31, 19, 8, 5, 2, 17]);
});
