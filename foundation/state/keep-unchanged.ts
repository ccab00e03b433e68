import { dequal } from 'dequal';
import { placesBefore } from './row-places';

/**
 * The next state, with every part that equals the previous one replaced by the previous object. Whoever compares by
 * identity (a memoized row, the list of changes for a window) then sees exactly what changed.
 */
export function keepUnchanged<T>(previous: T, next: T): T {
  if (Object.is(previous, next)) return previous;
  if (Array.isArray(previous) && Array.isArray(next)) return keepRows(previous, next) as T;
  if (isPlainRecord(previous) && isPlainRecord(next)) return keepMembers(previous, next) as T;
  return dequal(previous, next) ? previous : next;
}

export type Data = Readonly<Record<string, unknown>>;

/** Unlike a map, a set, bytes or an error, which are records by their type alone. */
export function isPlainRecord(value: unknown): value is Data {
  if (typeof value !== 'object' || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

function keepMembers(previous: Data, next: Data): Data {
  const names = Object.keys(next);
  const kept = names.map((name) => keepUnchanged(previous[name], next[name]));
  const unchanged = names.every((name, i) => Object.hasOwn(previous, name) && Object.is(kept[i], previous[name]));
  if (unchanged && names.length === Object.keys(previous).length) return previous;
  const asGiven = names.every((name, i) => Object.is(kept[i], next[name]));
  return asGiven ? next : Object.fromEntries(names.map((name, i) => [name, kept[i]]));
}

/** A row that was read anew is compared with the one of the same `id`, or without one with the one in its place. */
function keepRows(previous: readonly unknown[], next: readonly unknown[]): readonly unknown[] {
  const places = placesBefore(previous, next);
  const newIds = new Set(next.filter((_, i) => places[i] === -1).map(idOf));
  const byId = new Map<unknown, unknown>();
  newIds.delete(undefined);
  if (newIds.size > 0) for (const row of previous) if (newIds.has(idOf(row))) byId.set(idOf(row), row);
  const kept = next.map((row, i) => {
    if (places[i] !== -1) return row;
    const before = idOf(row) === undefined ? previous[i] : byId.get(idOf(row));
    return dequal(before, row) ? before : row;
  });
  return kept.length === previous.length && kept.every((row, i) => row === previous[i]) ? previous : kept;
}

function idOf(row: unknown): unknown {
  return isPlainRecord(row) ? row.id : undefined;
}
