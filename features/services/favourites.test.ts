/*
 * Checks the list of starred keys as it is read from storage, changed by a press of the star, and
 * used to put entries in order.
 */
import { expect, test } from 'vitest';
import { normalizeServiceFavorites, splitFavorites, toggleServiceFavorite } from './favourites';

test('stored favourites keep what can be a key, once and in order', () => {
  expect(normalizeServiceFavorites(['whois', '', 'whois', 7, 'x'.repeat(81), 'qrx'])).toEqual(['whois', 'qrx']);
  expect(normalizeServiceFavorites('whois')).toEqual([]);
});

test('a full list lets its oldest favourite go', () => {
  const full = Array.from({ length: 200 }, (_, index) => `s${index}`);
  // The list is at its limit of 200, so adding "new" pushes out s0 at the front.
  expect(toggleServiceFavorite(full, 'new')).toEqual([...full.slice(1), 'new']);
  // Removing a key takes out every copy of it.
  expect(toggleServiceFavorite(['a', 'b', 'a'], 'a')).toEqual(['b']);
});

test('starred entries stand first, in the order of their stars', () => {
  const entries = ['a', 'b', 'c'];
  // A key without an entry, such as "gone", is passed over.
  expect(splitFavorites(['b', 'gone', 'a'], entries, (entry) => entry)).toEqual({ starred: ['b', 'a'], rest: ['c'] });
});
