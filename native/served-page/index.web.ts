/*
 * Lets the app look at its own page, fetch documents afresh and keep notes for the tab. A listener
 * set up on loading collects the fields that get input, and holdsTypedText() judges them when
 * asked.
 */
import type { ServedPage } from './api';

const PAGE_FETCH_TIMEOUT_MS = 30_000;

const TEXT_FIELDS = 'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file])';

const typedInto = new Set<HTMLInputElement | HTMLTextAreaElement>();

// Capturing sees the event even if a handler further down stops it.
addEventListener(
  'input',
  ({ target }) => {
    const field = target as HTMLInputElement;
    if (field.matches(TEXT_FIELDS)) typedInto.add(field);
  },
  { capture: true },
);

export const servedPage: ServedPage | null = {
  scripts: () => [...document.scripts].map(({ src }) => src),

  async fetchDocument(address) {
    const response = await fetch(address, {
      cache: 'no-store',
      mode: 'same-origin',
      // The desktop host tells a document from a missing file by this.
      headers: { Accept: 'text/html' },
      signal: AbortSignal.timeout?.(PAGE_FETCH_TIMEOUT_MS),
    });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return response.text();
  },

  holdsTypedText() {
    // Fields that left the page are dropped here, which also lets go of their elements. One that
    // was emptied stays but doesn't count.
    for (const field of typedInto) if (!field.isConnected) typedInto.delete(field);
    return [...typedInto].some(({ value }) => value !== '');
  },

  recall(name) {
    // Merely touching sessionStorage can throw where the browser blocks it.
    try {
      return sessionStorage.getItem(name);
    } catch {
      return null;
    }
  },

  remember(name, text) {
    try {
      sessionStorage.setItem(name, text);
      return true;
    } catch {
      return false;
    }
  },

  reload: () => location.reload(),
};
