/** The pages of the system's settings that the app asks people to open. */
export interface SystemSettings {
  /** Only Android can be sent to one of them; elsewhere there is no point in a button. */
  readonly available: boolean;
  /** The app's own page, with what the user allows it. */
  openApp(): Promise<void>;
  openLocation(): Promise<void>;
  openBluetooth(): Promise<void>;
}
