/** "auto" leaves it to the system and the sensor. */
export type ScreenRotationChoice = 'portrait' | 'auto' | 'landscape';

export interface ScreenOrientation {
  /** Whether this device lets an app decide how its screen turns; found out once. */
  available(): boolean;
  lock(choice: ScreenRotationChoice): Promise<void>;
}
