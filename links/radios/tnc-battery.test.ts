/*
 * Checks the charge curve and the low battery limits.
 */
import { expect, test } from 'vitest';
import { batteryPercent, lowBatteryNow } from './tnc-battery';

test('the battery of a TNC', () => {
  const voltages = [4300, 4175, 4000, 3745, 3700, 3650, 3600, 3270, 3000];
  // 3745 lies three quarters of the way from 3730 (20) to 3750 (25): 23.75, rounded to 24.
  expect(voltages.map(batteryPercent)).toEqual([100, 98, 78, 24, 13, 8, 5, 0, 0]);
  const minutesAgo = (minutes: number) => -minutes * 60_000;
  expect(lowBatteryNow(3600, minutesAgo(30), 0)).toBe(true);
  expect(lowBatteryNow(3600, minutesAgo(31), 0)).toBe(false);
  expect(lowBatteryNow(3601, 0, 0)).toBe(false);
});
