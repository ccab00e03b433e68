/*
 * Scrolls a text into view with 16px to spare, unless it is there already.
 */
import type { BringIntoSight } from './api';

const ROOM = '16px';

export const bringIntoSight: BringIntoSight = (text) => {
  const element = text as unknown as HTMLElement | null;
  // React also calls a ref with null, when the text goes.
  if (!element) return;
  element.style.scrollMarginBlock = ROOM;
  element.scrollIntoView({ block: 'nearest' });
};
