import { screenOrientation } from '../native/screen-orientation';
import type { ScreenRotationChoice } from '../native/screen-orientation/api';

/** Whether an app can decide how the screen turns here; without it, nobody is asked. */
export function screenRotationAvailable(): boolean {
  return screenOrientation.available();
}

export async function applyScreenRotation(choice: ScreenRotationChoice): Promise<void> {
  if (screenRotationAvailable()) await screenOrientation.lock(choice);
}
