/*
 * Checks the arithmetic of a tip's place without rendering anything.
 */
import { expect, test } from 'vitest';
import { tipPlace } from './info-tip';

const insets = { top: 40, bottom: 20 };
const icon = (x: number, y: number) => ({ x, y, width: 16, height: 16 });

// At the foot, 700 + 16 + 6 + 80 = 802 passes the limit of 800 - 20 - 16 = 764, so the tip goes up
// to 700 - 6 - 80 = 614.
test.each([
  ['begins under its icon', icon(100, 100), 80, { width: 1000, height: 800 }, { left: 100, top: 122, width: 320 }],
  ['stays inside the window', icon(900, 100), 80, { width: 1000, height: 800 }, { left: 664, top: 122, width: 320 }],
  ['narrows with the window', icon(200, 100), 80, { width: 300, height: 800 }, { left: 16, top: 122, width: 268 }],
  [
    'goes above an icon at the foot',
    icon(100, 700),
    80,
    { width: 1000, height: 800 },
    { left: 100, top: 614, width: 320 },
  ],
  [
    'never begins above the screen',
    icon(100, 300),
    400,
    { width: 1000, height: 500 },
    { left: 100, top: 56, width: 320 },
  ],
])('a tip %s', (_, anchor, height, window, place) => {
  expect(tipPlace(anchor, height, window, insets)).toEqual(place);
});
