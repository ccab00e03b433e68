/*
 * Checks that a thumbnail keeps its proportions, its least side and its placeholder.
 */
import { expect, test } from 'vitest';
import { fitThumbnail } from './thumbnail';

// 4000 × 3000 shrinks by 240 / 4000 = 0.06; 100 × 50 keeps its scale, but 50 is raised to 64; a
// width of 0 gives the placeholder.
test.each([
  [4000, 3000, 240, 180],
  [100, 50, 100, 64],
  [0, 50, 200, 150],
])('a picture of %s × %s takes %s × %s of a box', (width, height, ...fitted) => {
  expect(Object.values(fitThumbnail(width, height, 240, 240))).toEqual(fitted);
});
