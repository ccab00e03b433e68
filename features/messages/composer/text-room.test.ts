/*
 * Checks the room left and the split for texts that just fit or are one byte over.
 */
import { expect, test } from 'vitest';
import { textRoom } from './text-room';

// The last row shows that bytes count, not characters: 'é😀 ' takes 2 + 4 + 1 = 7, and 67 - 7
// leaves 60.
test.each([
  { text: 'x'.repeat(67), limit: 67, remaining: 0, parts: null },
  { text: 'x'.repeat(68), limit: 67, remaining: -1, parts: [2, 50] },
  { text: 'x'.repeat(200), limit: 200, remaining: 0, parts: null },
  { text: 'x'.repeat(201), limit: 200, remaining: -1, parts: [2, 183] },
  { text: 'é😀 ', limit: 67, remaining: 60, parts: null },
])('$text.length characters of $limit leave $remaining', ({ text, limit, remaining, parts }) => {
  const room = textRoom(text, limit, false);
  expect(room).toMatchObject({ remaining, overflow: false });
  expect(room.split && [room.split.count, room.split.freeBytes]).toEqual(parts);
});

// 670 bytes fill ten parts of 67 exactly; one byte more needs an eleventh.
test('a bulletin has ten slots', () => {
  expect(textRoom('x'.repeat(670), 67, true)).toMatchObject({ split: { count: 10 }, overflow: false });
  expect(textRoom('x'.repeat(671), 67, true)).toMatchObject({ split: { count: 11 }, overflow: true });
});
