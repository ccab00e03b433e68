import { useSyncExternalStore } from 'react';
import { pointer } from '../pointer';
import type { UseWindowHeight } from './api';

/**
 * The UI kit goes by what is seen of the page, which gets lower when a phone's keyboard opens. The page itself gets lower
 * in some browsers only, and on small computers with a touchscreen, whose keyboard pushes the window together.
 */
export const useWindowHeight: UseWindowHeight = () => useSyncExternalStore(watch, pageHeight, pageHeight);

let page = measured();

function measured() {
  const { clientWidth, clientHeight } = document.documentElement;
  return { width: clientWidth, height: clientHeight };
}

function pageHeight(): number {
  return page.height;
}

function resize(): void {
  const { width, height } = measured();
  const isTyping = document.activeElement?.matches('input, textarea') ?? false;
  const isKeyboard = isTyping && !pointer.mouseFirst() && width === page.width && height < page.height;
  if (!isKeyboard) page = { width, height };
}
window.addEventListener('resize', resize);

function watch(onChange: () => void): () => void {
  window.addEventListener('resize', onChange);
  return () => window.removeEventListener('resize', onChange);
}
