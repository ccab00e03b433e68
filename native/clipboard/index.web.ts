import type { Clipboard } from './api';

/** Browsers lend their clipboard only to pages from a secure origin, which the host's loopback address is. */
export const clipboard: Clipboard = {
  available: () => window.isSecureContext && navigator.clipboard !== undefined,
  setText: async (text) => {
    await navigator.clipboard.writeText(text);
    return true;
  },
};
