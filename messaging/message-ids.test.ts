/*
 * Checks the order of message numbers, their division into four slots and the count that is kept
 * in the settings.
 */
import { expect, test } from 'vitest';
import type { AprsStore } from '../storage';
import { openTestStore } from '../test/test-store';
import { MessageIdAllocator } from './message-ids';

const now = () => Date.UTC(2026, 0, 1);

async function allocatorOver(store: AprsStore, stored: Readonly<Record<string, string>> = {}) {
  for (const [key, value] of Object.entries(stored)) await store.settings.set(key, value, 1);
  return new MessageIdAllocator(store.settings, now);
}

test('numbers given at the same time differ, and none is given again after a restart', async () => {
  const store = await openTestStore();
  const first = await allocatorOver(store);
  await first.load();
  const ids = await Promise.all(Array.from({ length: 17 }, () => first.next()));
  expect(ids.slice(0, 2)).toEqual(['00', '01']);
  expect(ids.at(-1)).toBe('0G');
  expect(new Set(ids).size).toBe(17);
  // The count is stored 16 ahead: 17 after the first number, 33 once the count reaches 17. A
  // restart skips the unused ones and goes on at 33, which is 0X in base 36.
  expect(await store.settings.get('messaging.wireIdCounter')).toBe('33');
  expect(await (await allocatorOver(store)).next()).toBe('0X');
});

// A slot holds 324 numbers. Slot 1 starts at 324, written 90; count 323 gives 647, or HZ, and
// count 324 wraps to 90 again. Fractions are cut off, and unusable values fall back to 0 or to no
// slot.
test.each([
  ['abc', '-1', '00'],
  ['-5', 'x', '00'],
  ['12.7', '4', '0C'],
  ['1296', '-1', '00'],
  ['0', '1', '90'],
  ['323', '1', 'HZ'],
  ['324', '1', '90'],
  ['0', '2.9', 'I0'],
  ['323', '3', 'ZZ'],
])('a stored count of %s in slot %s goes on with %s', async (counter, slot, id) => {
  const stored = { 'messaging.wireIdCounter': counter, 'messaging.wireIdSlot': slot };
  expect(await (await allocatorOver(await openTestStore(), stored)).next()).toBe(id);
});

test('a slot that is none means the whole range', async () => {
  const store = await openTestStore();
  const ids = await allocatorOver(store, { 'messaging.wireIdSlot': '2' });
  await ids.setSlot(7);
  expect(ids.currentSlot).toBeNull();
  expect(await store.settings.get('messaging.wireIdSlot')).toBe('-1');
});
