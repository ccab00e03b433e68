/*
 * Checks rounding, clamping and the default that a numeric string also gets.
 */
import { expect, test } from 'vitest';
import { normalizeTxDelay } from './tx-delay';

test('a stored delay is held within what a TNC takes', () => {
  expect([7, 250, 34.5, '30', null].map(normalizeTxDelay)).toEqual([10, 100, 35, 50, 50]);
});
