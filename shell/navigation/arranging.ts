import type { NavKey, NavOrder } from '../../config/nav-order';

/** The saved order after the shown part of it was rearranged: hidden places keep theirs. */
export function mergeVisibleOrder(saved: NavOrder, shown: NavOrder): NavOrder {
  if (saved.length === shown.length) return shown;
  const next = shown.values();
  return saved.map((key) => (shown.includes(key) ? (next.next().value ?? key) : key));
}

/** The very same list when the two positions are one. */
export function swapNavItems(order: NavOrder, from: number, to: number): NavOrder {
  const [a, b] = [held(order, from), held(order, to)];
  if (a === b) return order;
  return order.map((key, at) => (at === a ? order[b]! : at === b ? order[a]! : key));
}

/** The very same list when the two positions are one. */
export function moveNavItem(order: NavOrder, from: number, to: number): NavOrder {
  const [a, b] = [held(order, from), held(order, to)];
  return a === b ? order : order.toSpliced(a, 1).toSpliced(b, 0, order[a]!);
}

/**
 * What the drawer shows while a tile is dragged over another: the two exchanged, counted from where the drag began, so
 * that tiles which the finger has left go back. Null when that already shows.
 */
export function dragPreview(base: NavOrder, current: NavOrder, key: NavKey, target: NavKey | null): NavOrder | null {
  if (target === null || target === key || !base.includes(key) || !current.includes(target)) return null;
  return changed(current, swapNavItems(base, base.indexOf(key), current.indexOf(target)));
}

/** The same for the sidebar, where the others make room. */
export function insertPreview(base: NavOrder, current: NavOrder, key: NavKey, index: number | null): NavOrder | null {
  if (index === null || !base.includes(key)) return null;
  return changed(current, moveNavItem(base, base.indexOf(key), index));
}

export function sameOrder(one: NavOrder, other: NavOrder): boolean {
  return one.length === other.length && one.every((key, at) => key === other[at]);
}

function changed(current: NavOrder, next: NavOrder): NavOrder | null {
  return sameOrder(current, next) ? null : next;
}

function held(order: NavOrder, position: number): number {
  return Math.max(0, Math.min(order.length - 1, position));
}
