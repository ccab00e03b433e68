import type { CardSnap } from './api';

export const cardSnap: CardSnap = {
  // Not every browser lets the arrow keys move a row that nothing in it can be focused by.
  props: () => ({ tabIndex: 0 }) as object,
  row: (inset) => ({ scrollSnapType: 'x mandatory', scrollPaddingLeft: inset }) as object,
  card: { scrollSnapAlign: 'start', scrollSnapStop: 'always' } as object,
};
