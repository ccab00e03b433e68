import { isPlainRecord } from '../foundation/state/keep-unchanged';
import { placesBefore } from '../foundation/state/row-places';

/** How a window gets from the state that it holds to the next one, without being sent what it holds already. */
export type Change =
  | { readonly whole: unknown }
  | { readonly members: Readonly<Record<string, Change>>; readonly gone: readonly string[] }
  | { readonly rows: readonly Piece[] };

/** A run of rows of the list before, or rows that weren't in it. */
type Piece = { readonly from: number; readonly count: number } | { readonly added: readonly unknown[] };

/** What is the same object in both states counts as unchanged. */
export function changeBetween(before: unknown, after: unknown): Change {
  if (Array.isArray(before) && Array.isArray(after)) return { rows: piecesOf(before, after) };
  if (isPlainRecord(before) && isPlainRecord(after)) {
    const changed = Object.keys(after).filter((name) => !(Object.hasOwn(before, name) && before[name] === after[name]));
    return {
      members: Object.fromEntries(changed.map((name) => [name, changeBetween(before[name], after[name])])),
      gone: Object.keys(before).filter((name) => !Object.hasOwn(after, name)),
    };
  }
  return { whole: after };
}

export function applyChange(before: unknown, change: Change): unknown {
  if ('whole' in change) return change.whole;
  if ('rows' in change) {
    const rows: unknown[] = [];
    for (const piece of change.rows) {
      const run =
        'added' in piece ? piece.added : (before as readonly unknown[]).slice(piece.from, piece.from + piece.count);
      for (const row of run) rows.push(row);
    }
    return rows;
  }
  const record = before as Readonly<Record<string, unknown>>;
  const kept = Object.entries(record).filter(([name]) => !change.gone.includes(name));
  const changed = Object.entries(change.members).map(([name, inner]) => [name, applyChange(record[name], inner)]);
  return Object.fromEntries([...kept, ...changed]);
}

function piecesOf(before: readonly unknown[], after: readonly unknown[]): readonly Piece[] {
  const pieces: Piece[] = [];
  const places = placesBefore(before, after);
  for (let start = 0, end = 0; start < after.length; start = end) {
    const from = places[start]!;
    do end++;
    while (end < after.length && places[end] === (from === -1 ? -1 : from + end - start));
    pieces.push(from === -1 ? { added: after.slice(start, end) } : { from, count: end - start });
  }
  return pieces;
}
