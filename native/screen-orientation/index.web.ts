import type { ScreenOrientation } from './api';

/** Browsers turn a page only while it fills the whole screen. */
export const screenOrientation: ScreenOrientation = { available: () => false, lock: async () => {} };
