import { isRecord } from './keep-unchanged';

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
  if (isRecord(before) && isRecord(after)) {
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
    const rows = before as readonly unknown[];
    return change.rows.flatMap((piece) =>
      'added' in piece ? piece.added : rows.slice(piece.from, piece.from + piece.count),
    );
  }
  const record = before as Readonly<Record<string, unknown>>;
  const kept = Object.entries(record).filter(([name]) => !change.gone.includes(name));
  const changed = Object.entries(change.members).map(([name, inner]) => [name, applyChange(record[name], inner)]);
  return Object.fromEntries([...kept, ...changed]);
}

function piecesOf(before: readonly unknown[], after: readonly unknown[]): Piece[] {
  const places = new Map(before.map((row, place) => [row, place]));
  const pieces: Piece[] = [];
  let run = { from: 0, count: 0 };
  let added: unknown[] = [];
  const finish = () => {
    if (run.count > 0) pieces.push(run);
    if (added.length > 0) pieces.push({ added });
    run = { from: 0, count: 0 };
    added = [];
  };
  for (const row of after) {
    const place = places.get(row);
    if (place === undefined) {
      if (run.count > 0) finish();
      added.push(row);
    } else if (run.count > 0 && place === run.from + run.count) {
      run.count++;
    } else {
      finish();
      run = { from: place, count: 1 };
    }
  }
  finish();
  return pieces;
}
