import type { LinkOpener } from './api';

/** Addresses come from servers and packets, and one that begins with "javascript:" would run in the page itself. */
const RUNS_IN_PAGE = /^\s*(javascript|data|blob|vbscript):/i;

export const linkOpener: LinkOpener = {
  open: async (address) => {
    if (RUNS_IN_PAGE.test(stripControls(address))) throw new Error('this kind of link is not opened');
    window.open(address, '_blank', 'noopener,noreferrer');
  },
};

/** Browsers ignore line breaks and tabs inside an address. */
function stripControls(address: string): string {
  return address.replace(/[\u0000-\u001f]/g, '');
}
