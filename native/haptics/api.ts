/** A light touch, the end of something, a warning, a change of choice, and something taken hold of. */
export type HapticKind = 'tap' | 'success' | 'warning' | 'select' | 'hold';

export interface Haptics {
  /** Whether this device can be felt at all; found out once. */
  available(): boolean;
  play(kind: HapticKind): Promise<void>;
}
