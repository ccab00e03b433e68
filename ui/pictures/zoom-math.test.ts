/*
 * Checks the picture arithmetic with plain numbers, outside any gesture.
 */
import { expect, test } from 'vitest';
import { anchoredOffset, clampOffset, containedSize, panLimit, rubberBand } from './zoom-math';

const frame = { width: 400, height: 600 };

// The smaller of 400/800 and 600/400 wins, so 0.5 gives 400 by 200. The other two cases return the
// frame object itself.
test('a picture is fitted whole, and fills the view until its size is known', () => {
  expect(containedSize({ width: 800, height: 400 }, frame)).toEqual({ width: 400, height: 200 });
  expect(containedSize(null, frame)).toBe(frame);
  expect(containedSize({ width: 0, height: 400 }, frame)).toBe(frame);
});

// Across, (800 - 400) / 2 is 200, and 290 is 90 beyond, which counts as 30. Down, 400 is less than
// 600, so the limit is 0.
test('a picture as wide as the view, at twice its size, moves half a view each way and a third beyond', () => {
  const limit = panLimit({ width: 400, height: 200 }, frame, 2);
  expect(limit).toEqual({ x: 200, y: 0 });
  expect([rubberBand(290, limit.x), rubberBand(-290, limit.x), rubberBand(30, limit.y)]).toEqual([230, -230, 10]);
  expect([clampOffset(230, limit.x), clampOffset(30, limit.y)]).toEqual([200, 0]);
});

// The new offset is 110 - 2 × 70 = -30.
test('the point under the fingers stays under them while they move apart and along', () => {
  const [startOffset, startScale, startFocal, scale, focal] = [20, 1.5, 90, 3, 110];
  const point = (startFocal - startOffset) / startScale;
  expect(anchoredOffset(startOffset, startScale, startFocal, scale, focal) + scale * point).toBeCloseTo(focal);
});
