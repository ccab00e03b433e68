import { usePassingState } from '../../ui';

/** Something that shows for a moment after it has happened, such as "SAVED". Happening again, it shows as long again. */
export function useFlash(ms: number): readonly [lit: boolean, flash: () => void] {
  const [last, setLast] = usePassingState<object>(ms);
  return [last !== null, () => setLast({})];
}
