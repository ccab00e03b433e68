/*
 * Snapping comes from scroll properties alone, so both styles stay empty.
 */
import type { CardSnap } from './api';

export const cardSnap: CardSnap = {
  // Copied because the offsets come in as a readonly array.
  props: (offsets) => ({ snapToOffsets: [...offsets], decelerationRate: 'fast', disableIntervalMomentum: true }),
  row: () => ({}),
  card: {},
};
