/**
 * Follows and uses the device's screen reader; watch() returns its own stop function.
 */
export interface ScreenReader {
  isOn(): Promise<boolean>;
  watch(onChange: (on: boolean) => void): () => void;
  announce(text: string): void;
}
