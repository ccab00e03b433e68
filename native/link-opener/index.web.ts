import type { LinkOpener } from './api';

/** Addresses come from servers and packets, and one that begins with "javascript:" would run in the page itself. */
const RUNS_IN_PAGE = /^\s*(javascript|data|blob|vbscript):/i;

const LAUNCH_MS = 1500;

export const linkOpener: LinkOpener = {
  open: async (address) => {
    refuseScript(address);
    window.open(address, '_blank', 'noopener,noreferrer');
  },
  launch: async (address) => {
    refuseScript(address);
    // In a frame of its own, the browser's complaint about an address that nothing opens takes the place of no page.
    const frame = document.createElement('iframe');
    frame.hidden = true;
    frame.src = address;
    const left = focusLeaves(LAUNCH_MS);
    document.body.append(frame);
    try {
      if (!(await left)) throw new Error('no app took this address');
    } finally {
      frame.remove();
    }
  },
};

function refuseScript(address: string): void {
  if (RUNS_IN_PAGE.test(stripControls(address))) throw new Error('this kind of link is not opened');
}

/** Browsers ignore line breaks and tabs inside an address. */
function stripControls(address: string): string {
  return address.replace(/[\u0000-\u001f]/g, '');
}

/** Browsers don't tell whether an app opens; but it, or the question whether it may, takes the focus from the page. */
function focusLeaves(withinMs: number): Promise<boolean> {
  return new Promise((answer) => {
    const timer = setTimeout(() => end(false), withinMs);
    const leave = () => end(true);
    const end = (left: boolean) => {
      clearTimeout(timer);
      removeEventListener('blur', leave);
      answer(left);
    };
    addEventListener('blur', leave);
  });
}
