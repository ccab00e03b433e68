import type { ScreenReader } from './api';

/** Readers notice a change of text in a region that they know already, so it needs this long to become known. */
const REGION_SETTLES_MS = 100;
/** By then they have taken the text. One that stayed would be read again each time that a dialog or a menu closes. */
const TEXT_TAKEN_MS = 5000;

let region: HTMLElement | null = null;
/** Said together: a text that took the place of another one would silence it. */
let waiting: readonly string[] = [];
let clearing: ReturnType<typeof setTimeout> | undefined;

/** A page cannot know whether anybody listens: it is never told, and speaks through a live region regardless. */
export const screenReader: ScreenReader = {
  isOn: async () => false,
  watch: () => () => {},
  announce: (text) => {
    waiting = [...waiting, text];
    if (waiting.length > 1) return;
    const live = liveRegion();
    const clear = () => {
      live.textContent = '';
    };
    clearTimeout(clearing);
    clear();
    setTimeout(() => {
      live.textContent = waiting.join('\n');
      waiting = [];
      clearing = setTimeout(clear, TEXT_TAKEN_MS);
    }, REGION_SETTLES_MS);
  },
};

/** While a modal window is open, everything outside it is silent. */
function liveRegion(): HTMLElement {
  const home = [...document.querySelectorAll('dialog[open]')].at(-1) ?? document.body;
  if (region?.parentElement === home) return region;
  region?.remove();
  region = document.createElement('div');
  region.setAttribute('role', 'status');
  region.setAttribute('aria-live', 'polite');
  // At the page's end it would make that a pixel longer than the window, and the page could be scrolled by it.
  region.style.cssText = 'position:fixed;top:0;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)';
  home.append(region);
  return region;
}
