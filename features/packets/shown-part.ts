/** How many rows a list starts with, and takes on each time its end is reached. */
const PAGE = 200;

interface Row {
  readonly id: string;
}

/** The part of a long list that is handed to the screen. */
export interface ShownPart<Item> {
  readonly items: readonly Item[];
  /** Rows came in above those that were there, which keep their place. */
  readonly growsAtTop: boolean;
  readonly pages: number;
}

export const NOTHING_SHOWN: ShownPart<never> = { items: [], growsAtTop: false, pages: 0 };

/**
 * The next part to show. Whoever reads further down must not be moved by new rows, so the part then ends with the same
 * row as before: a list that changes at one end only can keep its place.
 */
export function nextPart<Item extends Row>(
  before: ShownPart<Item>,
  items: readonly Item[],
  { atTop, pages }: { readonly atTop: boolean; readonly pages: number },
): ShownPart<Item> {
  const upTo = (end: number, growsAtTop = false) => ({ items: items.slice(0, end), growsAtTop, pages });
  if (atTop) return upTo(PAGE);
  const placeOf = (row: Item | undefined) => items.findIndex(({ id }) => id === row?.id);
  const first = placeOf(before.items[0]);
  const end = placeOf(before.items.at(-1)) + 1;
  if (first < 0 || end === 0) return upTo(Math.max(PAGE, before.items.length));
  if (first > 0) return upTo(end, true);
  return upTo(pages === before.pages ? end : end + PAGE);
}
