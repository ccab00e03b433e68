/*
 * Pins how many reports show: 't24' is the 25th, so it takes two pages of 20, while 'p99' matches
 * nothing and adds no page.
 */
import { expect, test } from 'vitest';
import { reportsShown } from './reports-shown';

const reports = (count: number) => Array.from({ length: count }, (_, i) => ({ packetId: i % 2 ? i : null, at: i }));

test.each([
  [20, null, 1, 20],
  [21, null, 1, 20],
  [45, null, 2, 40],
  [45, null, 3, 45],
  [45, 't24', 1, 40],
  [45, 'p39', 1, 40],
  [45, 'p99', 1, 20],
])('of %i reports with %s open, %i pages show %i', (count, open, pages, shown) => {
  expect(reportsShown(reports(count), open, pages)).toBe(shown);
});
