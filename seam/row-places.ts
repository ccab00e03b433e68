/** How far the two lists may have come apart, by rows added or gone in one place, before rows are looked up one by one. */
const REACH = 256;
const NEW = -1;

/**
 * For every row of a list its place in the list before, or -1. Rows are compared by identity. Most rows of a long list
 * stand where they stood but for some shift, and walking both lists side by side is many times faster than a table of all.
 */
export function placesBefore(previous: readonly unknown[], next: readonly unknown[]): Int32Array {
  const places = new Int32Array(next.length).fill(NEW);
  const passedOver = new Map<unknown, number>();
  let p = 0;
  let n = 0;
  while (p < previous.length && n < next.length) {
    if (next[n] === previous[p]) {
      places[n++] = p++;
      continue;
    }
    let shift = 1;
    while (shift < REACH && next[n + shift] !== previous[p] && next[n] !== previous[p + shift]) shift++;
    if (next[n + shift] === previous[p]) {
      n += shift;
    } else {
      if (shift === REACH) {
        shift = 1;
        n++;
      }
      for (; shift > 0; shift--) passedOver.set(previous[p], p++);
    }
  }
  for (; p < previous.length; p++) passedOver.set(previous[p], p);
  return places.map((place, i) => (place === NEW ? (passedOver.get(next[i]) ?? NEW) : place));
}
