/*
 * Checks the settings, block and pin stores against the database that openTestStore hands out. The
 * hooks and the tests share one variable, filled before each test and closed after it. The tests
 * compare whole lists and counts, so they rely on a store that starts empty. Times are small
 * numbers passed in by hand, so no expected value depends on the clock.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTestStore } from '../test/test-store';
import type { AprsStore } from './aprs-store';
import { BlockStore } from './block-store';

let store: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => store.close());

test('the newer value wins a merge, and a plain write always does', async () => {
  const { settings } = store;
  expect(await settings.setIfNewer('a', 'first', 10)).toBe(true);
  expect(await settings.setIfNewer('a', 'older', 9)).toBe(false);
  // An equal time is enough to replace a value: 10 against the stored 10 writes, where 9 did not.
  expect(await settings.setIfNewer('a', 'as new', 10)).toBe(true);
  await settings.set('b', 'second', 5);
  await settings.set('a', 'set back', 1);
  expect(await settings.all()).toEqual([
    { key: 'a', value: 'set back', updatedAt: 1 },
    { key: 'b', value: 'second', updatedAt: 5 },
  ]);
  // The bound is inclusive, so b at 5 is found, while a was set back to time 1 and drops out.
  expect(await settings.changedSince(5)).toMatchObject([{ key: 'b' }]);
  await settings.remove('a');
  expect(await settings.get('a')).toBeUndefined();
});

test.each([
  ['{', 'fallback', 7, false],
  ['null', null, 7, false],
  ['12.5', 12.5, 12.5, false],
  ['Infinity', 'fallback', 7, false],
  ['true', true, 7, true],
  ['TRUE', 'fallback', 7, false],
  ['1', 1, 1, true],
  ['', 'fallback', 7, false],
])('reads the stored text "%s" as a value', async (text, json, number, boolean) => {
  await store.settings.set('key', text, 1);
  expect(await store.settings.getJson<unknown>('key', 'fallback')).toEqual(json);
  expect(await store.settings.getNumber('key', 7)).toBe(number);
  // With true as the fallback, a false here proves that the stored text itself was read.
  expect(await store.settings.getBoolean('key', true)).toBe(boolean);
});

test('blocks a station by any way of writing its name', async () => {
  const { blocks } = store;
  await blocks.block('q0abc-9', 10, 'noise');
  // This names the same station as q0abc-9: the row keeps its first time, 10, but the missing note
  // replaces "noise".
  await blocks.block('Q0ABC-09', 20);
  await blocks.block('Q0ABC-B', 30);
  expect(await blocks.block('not a callsign', 40)).toBe(false);
  expect(await blocks.list()).toEqual([
    { callsign: 'Q0ABC-B', note: null, createdAt: 30 },
    { callsign: 'Q0ABC-9', note: null, createdAt: 10 },
  ]);
  expect(['q0abc-9', 'Q0ABC-B', 'Q0ABC'].map((name) => blocks.isBlocked(name))).toEqual([true, true, false]);
  expect(blocks.isBlocked({ call: 'Q0ABC', ssid: 9, used: true })).toBe(true);

  // A second store on the same database reports no blocks until load has run, because isBlocked
  // answers without waiting for a query.
  const fresh = new BlockStore(store.db);
  expect(fresh.isBlocked('Q0ABC-9')).toBe(false);
  await fresh.load();
  expect(fresh.isBlocked('Q0ABC-9')).toBe(true);
  await blocks.unblock('Q0ABC-b');
  expect([blocks.isBlocked('Q0ABC-B'), await blocks.count()]).toEqual([false, 1]);
});

test('a pinned station keeps the time it was pinned', async () => {
  const { pins } = store;
  // Pinning again also answers true, yet the time stays 10 and doesn't become 20.
  expect([await pins.pin('Q0ABC-B', 10), await pins.pin('q0abc-b', 20), await pins.pin('', 30)]).toEqual([
    true,
    true,
    false,
  ]);
  expect(await pins.list()).toEqual([{ callsign: 'Q0ABC-B', createdAt: 10 }]);
  expect([await pins.isPinned('Q0ABC-B'), await pins.isPinned('Q0ABC')]).toEqual([true, false]);
  await pins.unpin('Q0ABC-B');
  expect(await pins.count()).toBe(0);
});
