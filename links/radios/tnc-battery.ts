import { timeOfDay } from '../../foundation/time/timing';
import type { TransportKind } from '../transport';

export const LOW_BATTERY_MV = 3600;
/** The next time the battery is low, the user is told again. */
export const BATTERY_RECOVERED_MV = 3750;
/** An older reading says nothing any more. */
export const BATTERY_STALE_MS = 1_800_000;

/** What is left in a lithium cell at a voltage, the fullest first. */
const CHARGE = [
  [4200, 100],
  [4150, 95],
  [4110, 90],
  [4080, 85],
  [4020, 80],
  [3980, 75],
  [3950, 70],
  [3910, 65],
  [3870, 60],
  [3850, 55],
  [3840, 50],
  [3820, 45],
  [3800, 40],
  [3790, 35],
  [3770, 30],
  [3750, 25],
  [3730, 20],
  [3710, 15],
  [3690, 10],
  [3610, 5],
  [3270, 0],
] as const;

export function batteryPercent(millivolts: number): number {
  const below = CHARGE.findIndex(([voltage]) => voltage <= millivolts);
  if (below === -1) return 0;
  const [lowVoltage, lowPercent] = CHARGE[below]!;
  const above = CHARGE[below - 1];
  if (!above) return 100;
  const [highVoltage, highPercent] = above;
  const part = (millivolts - lowVoltage) / (highVoltage - lowVoltage);
  return Math.round(lowPercent + part * (highPercent - lowPercent));
}

export function lowBatteryNow(millivolts: number | null, readAt: number | null, now = timeOfDay()): boolean {
  if (millivolts === null || readAt === null) return false;
  return now - readAt <= BATTERY_STALE_MS && millivolts <= LOW_BATTERY_MV;
}

/** A TNC on a USB cable is fed by it. */
export function onExternalPower(kind: TransportKind): boolean {
  return kind === 'kiss-serial';
}
