import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useAppActive } from '../../ui';

/** The screen that named the threads on screen last. */
let shownBy: object | null = null;

/**
 * Tells the station which conversations the operator is looking at: they are read, and what arrives in them isn't
 * notified. With null or no threads the screen says nothing.
 */
export function useActiveThread(threads: string | readonly string[] | null): void {
  const setActiveThread = useEngineValue((engine) => engine.setActiveThread);
  const markRead = useEngineValue((engine) => engine.markRead);
  const active = useAppActive();
  const ids = JSON.stringify(threads === null ? [] : [threads].flat());

  useFocusEffect(
    useCallback(() => {
      const shown: string[] = JSON.parse(ids);
      if (shown.length === 0) return;
      const screen = {};
      shownBy = screen;
      detached('thread.setActive', setActiveThread(shown));
      return () => {
        // A conversation that opens over this one says so before this one is told that it is covered.
        if (shownBy !== screen) return;
        shownBy = null;
        detached('thread.setActive', setActiveThread(null));
      };
    }, [ids, setActiveThread]),
  );

  // Also for what came while the app was in the background with the conversation open.
  useFocusEffect(
    useCallback(() => {
      if (!active) return;
      for (const id of JSON.parse(ids) as string[]) detached('thread.markRead', markRead(id));
    }, [ids, active, markRead]),
  );
}
