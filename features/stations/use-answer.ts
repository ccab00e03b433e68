import { useEffect, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';

/**
 * What the station answers. It is asked again whenever one of `about` has changed; until the next answer, and when that
 * one fails, the last one stays. `first` stands in before there is any. A null question asks nothing.
 */
export function useAnswer<T>(place: string, ask: (() => Promise<T>) | null, about: readonly unknown[], first: T): T {
  const [answer, setAnswer] = useState(first);
  // Before its database is open the station has empty answers.
  const ready = useEngineValue((engine) => engine.ready);
  const asks = ask !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the question is about is what makes it a new one
  useEffect(() => {
    if (!ask || !ready) return;
    let wanted = true;
    const take = (value: T) => {
      if (wanted) setAnswer(() => value);
    };
    detached(place, ask().then(take));
    return () => {
      wanted = false;
    };
  }, [place, asks, ready, ...about]);
  return answer;
}
