import { useCallback, useSyncExternalStore } from 'react';
import { textPairs } from '../../../foundation/json';
import { Announced } from '../../../foundation/state/published';
import { loadState, saveState } from '../../../foundation/state/state-file';
import { appFront } from '../../../native/app-front';

const FILE = 'message-drafts.json';
const KEPT = 50;
/** A phone writes a file at once, so it isn't written for every letter. */
const PAUSE_MS = 500;

/** What was typed and not sent, by conversation. It outlives the window, which may be reloaded for an update. */
const drafts = new Map(loadState(FILE, readDrafts));
const changes = new Announced<void>();
const unsaved = new Set<string>();
let timer: ReturnType<typeof setTimeout> | undefined;

appFront.watch((inFront) => {
  if (!inFront) save();
});

export interface Draft {
  readonly text: string;
  readonly write: (change: string | ((text: string) => string)) => void;
}

export function useDraft(key: string): Draft {
  const text = useSyncExternalStore(changes.listen, () => draftOf(key));
  const write = useCallback<Draft['write']>(
    (change) => {
      drafts.set(key, typeof change === 'string' ? change : change(draftOf(key)));
      unsaved.add(key);
      clearTimeout(timer);
      timer = setTimeout(save, PAUSE_MS);
      changes.announce();
    },
    [key],
  );
  return { text, write };
}

function draftOf(key: string): string {
  return drafts.get(key) ?? '';
}

/** Other windows write to the same file, so only what was typed here changes. */
function save(): void {
  if (unsaved.size === 0) return;
  const others = (loadState(FILE, readDrafts) ?? []).filter(([key]) => !unsaved.has(key));
  const typed = [...unsaved].map((key) => [key, draftOf(key)] as const).filter(([, text]) => text !== '');
  unsaved.clear();
  saveState(FILE, [...others, ...typed].slice(-KEPT));
}

function readDrafts(stored: unknown) {
  return Array.isArray(stored) ? textPairs(stored) : null;
}
