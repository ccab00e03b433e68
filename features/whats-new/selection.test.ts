/*
 * Checks the choice and order of release notes against a small made-up list, then their grouping
 * by month.
 */
import { expect, test } from 'vitest';
import { FLAG_DEFAULTS } from '../../foundation/remote/feature-flags';
import type { WhatsNewEntry } from './entries';
import { entriesFor, groupByMonth, platformsOf } from './selection';

/**
 * The cast lets an entry go without its texts, which the selection doesn't read.
 */
const entry = (id: string, date: string, limits: Partial<WhatsNewEntry> = {}) =>
  ({ id, date, ...limits }) as WhatsNewEntry;

/**
 * Listed oldest first, so the sort has to turn them round; "one" and "two" share a date and must
 * keep this order.
 */
const ENTRIES = [
  entry('old', '2026-09-30'),
  entry('one', '2026-11-02'),
  entry('two', '2026-11-02'),
  entry('linux', '2026-11-09', { platforms: ['linux'] }),
  entry('computers', '2026-11-10', { platforms: ['desktop', 'ios'] }),
  entry('morse', '2026-12-01', { flag: 'cw' }),
];

test.each([
  ['a phone', platformsOf('android', null), false, ['one', 'two', 'old']],
  ['a computer with Linux', platformsOf('web', 'linux'), false, ['computers', 'linux', 'one', 'two', 'old']],
  ['one with Windows and Morse', platformsOf('web', 'windows'), true, ['morse', 'computers', 'one', 'two', 'old']],
])('on %s only what it has is news, the newest first', (_, here, cw, ids) => {
  expect(entriesFor(ENTRIES, here, { ...FLAG_DEFAULTS, cw }).map(({ id }) => id)).toEqual(ids);
});

test('the news of one month stand together', () => {
  // No 2026-12 is expected, because "morse" needs the cw flag, which the defaults must leave off.
  const months = groupByMonth(entriesFor(ENTRIES, ['android'], FLAG_DEFAULTS));
  expect(months.map(({ month, entries }) => [month, entries.length])).toEqual([
    ['2026-11', 2],
    ['2026-09', 1],
  ]);
});
