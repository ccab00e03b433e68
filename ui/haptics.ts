import { haptics } from '../native/haptics';
import type { HapticKind } from '../native/haptics/api';

let enabled = true;

export const hapticTap = () => play('tap');
export const hapticSuccess = () => play('success');
export const hapticWarning = () => play('warning');
export const hapticSelect = () => play('select');
export const hapticHold = () => play('hold');

export function hapticsAvailable(): boolean {
  return haptics.available();
}

export function setHapticsEnabled(on: boolean): void {
  enabled = on;
}

function play(kind: HapticKind): void {
  if (!enabled || !haptics.available()) return;
  // A touch that cannot be played is not worth a word: what it accompanies has happened all the same.
  haptics.play(kind).catch(() => {});
}
