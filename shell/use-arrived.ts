import { useEffect, useState } from 'react';

/**
 * What a promise has led to, and null before. React's own `use` would hold it back for a third of a second when it comes
 * right after the first frame. A failure ends up at the boundary above, as there.
 */
export function useArrived<T extends object>(promise: Promise<T>): T | null {
  const [arrived, setArrived] = useState<T | null>(null);
  useEffect(() => {
    let isWanted = true;
    const take = (next: () => T) => isWanted && setArrived(next);
    promise.then(
      (value) => take(() => value),
      (error) =>
        take(() => {
          throw error;
        }),
    );
    return () => {
      isWanted = false;
    };
  }, [promise]);
  return arrived;
}
