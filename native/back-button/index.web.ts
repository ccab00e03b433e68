import type { BackButton, BackHandler } from './api';

const handlers: BackHandler[] = [];

/** A keyboard's way out of what a screen has opened over itself is Escape. Modal windows take it before it gets here. */
export const backButton: BackButton = {
  watch: (handler) => {
    if (handlers.length === 0) document.addEventListener('keydown', onKeyDown);
    handlers.push(handler);
    return () => {
      const at = handlers.lastIndexOf(handler);
      if (at >= 0) handlers.splice(at, 1);
      if (handlers.length === 0) document.removeEventListener('keydown', onKeyDown);
    };
  },
};

function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented) return;
  if (handlers.toReversed().some((handler) => handler())) event.preventDefault();
}
