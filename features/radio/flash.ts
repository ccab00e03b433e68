import { useEffect, useState } from 'react';

/** Something that shows for a moment after it has happened, such as "SAVED". Happening again, it shows as long again. */
export function useFlash(ms: number): readonly [lit: boolean, flash: () => void] {
  const [flash, setFlash] = useState<object | null>(null);
  useEffect(() => {
    if (!flash) return;
    const timer = setTimeout(() => setFlash(null), ms);
    return () => clearTimeout(timer);
  }, [flash, ms]);
  return [flash !== null, () => setFlash({})];
}
