import { expect, test } from 'vitest';
import { FLAG_DEFAULTS } from '../foundation/remote/feature-flags';
import { DEFAULT_NAV_ORDER, normalizeNavOrder, visibleNavOrder } from './nav-order';

const without = (...keys: string[]) => DEFAULT_NAV_ORDER.filter((key) => !keys.includes(key));

test.each([
  ['nothing', undefined, DEFAULT_NAV_ORDER],
  ['an empty list', [], DEFAULT_NAV_ORDER],
  [
    'an older order: new places go before its help and settings, which keep their order',
    ['map', 'messages', 'nowhere', 'map', 7, ...without('map', 'messages', 'iss', 'settings', 'about'), 'settings'],
    [
      'map',
      'messages',
      ...without('map', 'messages', 'iss', 'feedback', 'settings', 'about'),
      'iss',
      'feedback',
      'settings',
      'about',
    ],
  ],
  [
    'help alone: there is no place before it',
    ['about'],
    ['about', ...without('feedback', 'settings', 'about'), 'feedback', 'settings'],
  ],
])('completes %s', (_, stored, order) => expect(normalizeNavOrder(stored)).toEqual(order));

test('hides the places whose flag is off, and hands back the same list when there are none', () => {
  const flags = { ...FLAG_DEFAULTS, sstv: false, cw: true, packet: true, files: false };
  expect(visibleNavOrder(DEFAULT_NAV_ORDER, flags)).toEqual(without('sstv', 'files'));
  expect(visibleNavOrder(DEFAULT_NAV_ORDER, { ...flags, sstv: true, files: true })).toBe(DEFAULT_NAV_ORDER);
});
