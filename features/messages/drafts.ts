/*
 * Holds unsent text by key in a map outside React, so it outlives the component that shows it.
 * Each write tells all mounted readers, and React renders again those whose own text differs.
 */
import { useCallback, useSyncExternalStore } from 'react';

/** What was typed and not sent, by conversation, for as long as the window is open. */
const drafts = new Map<string, string>();
const listeners = new Set<() => void>();

export interface Draft {
  readonly text: string;
  readonly write: (change: string | ((text: string) => string)) => void;
}

export function useDraft(key: string): Draft {
  const text = useSyncExternalStore(subscribe, () => draftOf(key));
  const write = useCallback<Draft['write']>(
    (change) => {
      // A function gets the text as stored now, not as last rendered, so two changes in a row add
      // up.
      drafts.set(key, typeof change === 'string' ? change : change(draftOf(key)));
      // Goes through a copy, since a listener may subscribe or unsubscribe others while it runs.
      for (const changed of [...listeners]) changed();
    },
    [key],
  );
  return { text, write };
}

function draftOf(key: string): string {
  return drafts.get(key) ?? '';
}

function subscribe(changed: () => void): () => void {
  listeners.add(changed);
  return () => {
    listeners.delete(changed);
  };
}
