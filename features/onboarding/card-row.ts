const WIDEST_CARD = 320;
/** Of the next card, so that everybody sees that there is one. */
const PEEK = 36;
export const CARD_GAP = 12;
/** At both ends of the row, in line with the page's margin. */
export const ROW_INSET = 16;

interface CardRow {
  readonly cardWidth: number;
  /** From the beginning of a card to that of the next. */
  readonly step: number;
  readonly inView: number;
}

/** How wide a page has to be for so many cards. */
export function rowWidth(count: number): number {
  return count * (WIDEST_CARD + CARD_GAP) - CARD_GAP + 2 * ROW_INSET;
}

export function cardRow(pageWidth: number): CardRow {
  const room = pageWidth - 2 * ROW_INSET;
  const cardWidth = Math.min(WIDEST_CARD, room - PEEK);
  const step = cardWidth + CARD_GAP;
  return { cardWidth, step, inView: Math.max(1, Math.floor((room + CARD_GAP) / step)) };
}

export function nearestCard(offset: number, { step }: CardRow, count: number): number {
  return Math.max(0, Math.min(count - 1, Math.round(offset / step)));
}
