import { useSyncExternalStore } from 'react';
import type { UseWindowHeight } from './api';

/** The UI kit goes by what is seen of the page, which gets lower when a phone's keyboard opens. The page itself doesn't. */
export const useWindowHeight: UseWindowHeight = () => useSyncExternalStore(watch, pageHeight, pageHeight);

function pageHeight(): number {
  return document.documentElement.clientHeight;
}

function watch(onChange: () => void): () => void {
  window.addEventListener('resize', onChange);
  return () => window.removeEventListener('resize', onChange);
}
