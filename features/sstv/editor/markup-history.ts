import type { SstvMarkupItem } from '../../../native/picture-maker/markup';

type Items = readonly SstvMarkupItem[];

/** What was done to the markup, to be undone and done again. */
export interface MarkupHistory {
  /** The oldest first. */
  readonly past: readonly Items[];
  readonly present: Items;
  /** What was undone, the next one to do again first. */
  readonly future: readonly Items[];
}

const STEPS = 50;

export function startHistory(present: Items): MarkupHistory {
  return { past: [], present, future: [] };
}

export function commit({ past, present }: MarkupHistory, next: Items): MarkupHistory {
  return { past: [...past, present].slice(-STEPS), present: next, future: [] };
}

export function undo(history: MarkupHistory): MarkupHistory {
  const last = history.past.at(-1);
  if (!last) return history;
  return { past: history.past.slice(0, -1), present: last, future: [history.present, ...history.future] };
}

export function redo(history: MarkupHistory): MarkupHistory {
  const [next, ...future] = history.future;
  if (!next) return history;
  return { past: [...history.past, history.present], present: next, future };
}
