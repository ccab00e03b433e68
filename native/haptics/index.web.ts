import type { Haptics } from './api';

/** Browsers can only buzz, which is no match for a touch that is hardly felt. */
export const haptics: Haptics = {
  available: () => false,
  play: async () => {},
};
