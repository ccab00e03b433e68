/*
 * Checks the width arithmetic of lists and asides at its limits, and that unusable stored widths
 * are dropped.
 */
import { expect, test } from 'vitest';
import { asideFillLayout, asideLayout, clampListPane, initialListPane, parseListPaneWidths } from './pane-widths';

test('a list leaves room for the page beside it, as long as the window has any', () => {
  expect(clampListPane('messages', 700, 1000)).toBe(520);
  // The page's 480 would leave 220, but the list's minimum of 300 wins.
  expect(clampListPane('messages', 700, 700)).toBe(300);
  expect(clampListPane('messages', 100, 1000)).toBe(300);
  // The packet list takes all that their pages leave.
  expect(initialListPane('packets', 1200)).toBe(768);
  // A share of 0.36 would give the page 324; its least of 420 applies, so 480 remain.
  expect(clampListPane('packets', initialListPane('packets', 900), 900)).toBe(480);
});

test('something beside a page is there from 960 on', () => {
  // At 1256 the aside gets what exceeds 860, which is 396; at 2000 both stop at their maximum.
  expect([959, 960, 1256, 2000].map(asideLayout)).toEqual([
    null,
    { column: 640, aside: 320 },
    { column: 860, aside: 396 },
    { column: 1100, aside: 520 },
  ]);
  expect(asideFillLayout(1400)).toEqual({ column: 560, aside: 840 });
});

test.each(['', 'null', '[300]', '{"messages":"300","nowhere":300}'])('stored widths %s are none', (text) =>
  expect(parseListPaneWidths(text)).toEqual({}),
);
