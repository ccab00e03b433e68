import { type Dispatch, type SetStateAction, useEffect, useRef, useState } from 'react';
import { appFront } from '../../../native/app-front';
import { keepNetDraft, netDraft } from './kept-words';

/**
 * What stands in a text field and is there again when its screen is opened the next time. A text that says no more than the
 * opening words isn't kept. Give another key to another screen.
 */
export function useNetDraft(
  key: string,
  openingWords: () => string,
): readonly [string, Dispatch<SetStateAction<string>>] {
  const [opening] = useState(openingWords);
  const [text, setText] = useState(() => netDraft(key) ?? opening);
  const latest = useRef(text);
  latest.current = text;
  useEffect(() => {
    const keep = () => {
      const words = latest.current;
      keepNetDraft(key, words.trim() === '' || words === opening ? null : words);
    };
    const unwatch = appFront.watch((inFront) => {
      if (!inFront) keep();
    });
    return () => {
      unwatch();
      keep();
    };
  }, [key, opening]);
  return [text, setText];
}
