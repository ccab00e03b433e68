/** How many rows a list starts with, and takes on each time its end is reached. */
const PAGE = 200;

/** A part this long takes in no more: on a busy feed it would grow by thousands of rows a minute for as long as somebody reads. */
const MOST_ROWS = 10_000;

interface Row {
  readonly id: string;
}

/** The part of a long list that is handed to the screen. */
export interface ShownPart<Item> {
  readonly items: readonly Item[];
  /** Rows came in above those that were there, which keep their place. */
  readonly growsAtTop: boolean;
  readonly pages: number;
  readonly filters: unknown;
}

interface PartWanted {
  readonly atTop: boolean;
  /** Counts how often the end was reached. */
  readonly pages: number;
  /** Another object once other rows are asked for. */
  readonly filters: unknown;
}

export const NOTHING_SHOWN: ShownPart<never> = { items: [], growsAtTop: false, pages: 0, filters: null };

/**
 * The next part to show. Whoever reads further down must not be moved by new rows, so the part then ends with the same
 * row as before, even when that has left the list meanwhile: what changes at one end only can keep its place.
 */
export function nextPart<Item extends Row>(
  before: ShownPart<Item>,
  items: readonly Item[],
  { atTop, pages, filters }: PartWanted,
): ShownPart<Item> {
  const upTo = (end: number, growsAtTop = false, left: readonly Item[] = []) => {
    return { items: [...items.slice(0, end), ...left], growsAtTop, pages, filters };
  };
  if (atTop) return upTo(PAGE);
  if (before.items.length >= MOST_ROWS && filters === before.filters && items.length > 0) {
    return { ...before, growsAtTop: false, pages };
  }
  const places = new Map(items.map(({ id }, place) => [id, place]));
  const placeOf = (row: Item | undefined) => places.get(row?.id ?? '') ?? -1;
  const first = placeOf(before.items[0]);
  if (first < 0 || filters !== before.filters) return upTo(Math.max(PAGE, before.items.length));
  const lastListed = before.items.findLastIndex((row) => placeOf(row) >= 0);
  const end = placeOf(before.items[lastListed]) + 1;
  const left = before.items.slice(lastListed + 1);
  if (first > 0 || left.length > 0) return upTo(end, first > 0, left);
  return upTo(pages === before.pages ? end : end + PAGE);
}
