import { useState } from 'react';

/**
 * What stands in a text field over a stored value: what was typed there, until the stored value changes. Then that one
 * shows, and what was typed is forgotten.
 */
export function useDraft(stored: string): readonly [text: string, type: (text: string) => void] {
  const [draft, setDraft] = useState({ stored, text: stored });
  if (draft.stored !== stored) setDraft({ stored, text: stored });
  return [draft.text, (text) => setDraft({ stored, text })];
}
