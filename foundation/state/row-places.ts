/** How far two lists may have come apart in one place before all rows from there on are looked up one by one. */
const REACH = 256;
const NEW = -1;

type Rows = readonly unknown[];

/**
 * For every row of a list its place in the list before, or -1. Rows are compared by identity. Most rows of a long list
 * stand where they stood but for some shift, and walking both lists side by side is many times faster than a table of all.
 */
export function placesBefore(previous: Rows, next: Rows): Int32Array {
  const places = new Int32Array(next.length).fill(NEW);
  const passedOver = new Map<unknown, number>();
  let p = 0;
  let n = 0;
  while (p < previous.length && n < next.length) {
    if (next[n] === previous[p]) {
      places[n++] = p++;
      continue;
    }
    const difference = differenceAt(previous, p, next, n);
    if (!difference) break;
    n += difference.added;
    for (const end = p + difference.gone; p < end; p++) passedOver.set(previous[p], p);
  }
  for (; p < previous.length; p++) passedOver.set(previous[p], p);
  return places.map((place, i) => (place === NEW ? (passedOver.get(next[i]) ?? NEW) : place));
}

/** How many rows were added or have gone before both lists go on with the same one. */
function differenceAt(previous: Rows, p: number, next: Rows, n: number) {
  for (let shift = 1; shift < REACH; shift++) {
    if (next[n + shift] === previous[p]) return { added: shift, gone: 0 };
    if (next[n] === previous[p + shift]) return { added: 0, gone: shift };
    if (next[n + shift] === previous[p + shift]) return { added: shift, gone: shift };
  }
  return null;
}
