import type { PageKeys } from './api';

export const pageKeys: PageKeys = {
  watch(handler) {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!event.defaultPrevented && handler(event)) event.preventDefault();
    };
    // Text fields keep their keys from getting here.
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  },
};
