import type { CardSnap } from './api';

export const cardSnap: CardSnap = {
  props: () => ({}),
  row: (inset) => ({ scrollSnapType: 'x mandatory', scrollPaddingLeft: inset }) as object,
  card: { scrollSnapAlign: 'start', scrollSnapStop: 'always' } as object,
};
