import { useRef, useState } from 'react';
import { useOnceAttached } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';

/**
 * The text of a field that saves every character. What the station holds trails behind what is typed, so the field
 * shows that until the last character is saved. One save follows the other: none may overtake the next.
 */
export function useTypedText(
  place: string,
  stored: string,
  save: (text: string) => Promise<void>,
): readonly [text: string, type: (text: string) => void] {
  const [typed, setTyped] = useState<string | null>(null);
  const unsaved = useRef<string | null>(null);
  const saving = useRef(false);
  const onceAttached = useOnceAttached();

  async function saveAll() {
    saving.current = true;
    try {
      while (unsaved.current !== null) {
        const text = unsaved.current;
        unsaved.current = null;
        await save(text);
      }
    } finally {
      unsaved.current = null;
      saving.current = false;
      setTyped(null);
    }
  }

  function type(text: string) {
    setTyped(text);
    unsaved.current = text;
    onceAttached(() => {
      if (!saving.current) detached(place, saveAll());
    });
  }

  return [typed ?? stored, type];
}
