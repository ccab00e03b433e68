/*
 * Checks avatarText case by case: trimming, upper case, the last two digits of phone numbers, and
 * the fallbacks ? and #.
 */
import { expect, test } from 'vitest';
import { avatarText } from './avatar';

test.each([
  ['direct', 'AB1CD-7', 'AB'],
  ['direct', ' wx ', 'WX'],
  ['direct', '  ', '?'],
  ['sms', '+1 (555) 010-0199', '99'],
  ['sms', '+', '#'],
  ['sms', '5', '5'],
  ['net', 'HIKERS', '#'],
] as const)('the tile of a %s conversation with "%s" shows %s', (kind, label, text) => {
  expect(avatarText(kind, label)).toBe(text);
});
