import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';

/** State that is null again some time after it last changed. */
export function usePassingState<Value>(ms: number): [Value | null, Dispatch<SetStateAction<Value | null>>] {
  const [value, setValue] = useState<Value | null>(null);
  useEffect(() => {
    if (value === null) return;
    const timer = setTimeout(() => setValue(null), ms);
    return () => clearTimeout(timer);
  }, [value, ms]);
  return [value, setValue];
}
