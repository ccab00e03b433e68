/*
 * Checks the placing of a floating button and the reading of its stored position.
 */
import { expect, test } from 'vitest';
import { clampFloat, floatOnLeft, parseFloatPosition } from './float-position';

// With size 42 and gutter 12, a width of 100 allows at most 100 - 42 - 12 = 46, and a height of
// 300 allows 246. A width of 60 would allow only 6, so the gutter of 12 wins.
test.each([
  [
    { right: 500, bottom: -3 },
    { width: 100, height: 300 },
    { right: 46, bottom: 12 },
  ],
  [
    { right: 30, bottom: 400 },
    { width: 100, height: 300 },
    { right: 30, bottom: 246 },
  ],
  [
    { right: 30, bottom: 30 },
    { width: 60, height: 300 },
    { right: 12, bottom: 30 },
  ],
])('a button stays whole within its area (%#)', (position, area, placed) => {
  expect(clampFloat(position, area, 42, 12)).toEqual(placed);
});

// The middle of the button decides: 79 + 21 is exactly half of 200 and still counts as right, 80 +
// 21 lies beyond it.
test('the note stands on the other side of the middle', () => {
  const area = { width: 200, height: 300 };
  expect(floatOnLeft({ right: 79, bottom: 12 }, area, 42)).toBe(false);
  expect(floatOnLeft({ right: 80, bottom: 12 }, area, 42)).toBe(true);
});

// The number 1e999 is valid JSON but parses to Infinity, so it tests the check for finite values.
test.each(['{"right":-3,"bottom":40}', '"text"', 'null', '{"right":', '{"right":1e999,"bottom":1}'])(
  'a file with %s keeps no position',
  (text) => expect(parseFloatPosition(text)).toBeNull(),
);

test('a file may say more than the position', () => {
  expect(parseFloatPosition('{"right":30,"bottom":40,"x":1}')).toEqual({ right: 30, bottom: 40 });
});
