import { useEffect, useState } from 'react';
import { useCommitOnLeave } from '../../../ui';

const SAVE_AFTER_MS = 500;

/**
 * A text that is saved soon after its last letter. A stored one that comes from elsewhere takes its place; the field's
 * own, which comes back while somebody types on, doesn't.
 */
export function useTypedLine(stored: string, save: (text: string) => void): [string, (text: string) => void] {
  const [line, setLine] = useState({ stored, saved: stored, text: stored });
  if (line.stored !== stored) setLine({ stored, saved: stored, text: line.saved === stored ? line.text : stored });
  const { text, saved } = line;
  const isPending = text !== saved;

  function commit() {
    if (!isPending) return;
    setLine((current) => ({ ...current, saved: text }));
    save(text);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: every letter begins the wait anew
  useEffect(() => {
    if (!isPending) return;
    const timer = setTimeout(commit, SAVE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [text, isPending]);
  useCommitOnLeave(commit);
  return [text, (typed) => setLine((current) => ({ ...current, text: typed }))];
}
