import { useEffect } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { appFront } from '../../native/app-front';
import { useAppActive, useScreenFocused } from '../../ui';

/** By what shows them: a station's page beside a conversation may show one of its own. */
const onScreen = new Map<object, readonly string[]>();

/**
 * Tells the station which conversations the operator is looking at: they are read, and what arrives in them isn't
 * notified. With null or no threads the screen says nothing.
 */
export function useActiveThread(threads: string | readonly string[] | null): void {
  useThreadsInSight(useScreenFocused() ? threads : null);
}

/** The same for what is no screen of its own and knows itself whether it is seen, such as a list beside a page. */
export function useThreadsInSight(threads: string | readonly string[] | null): void {
  const setActiveThread = useEngineValue((engine) => engine.setActiveThread);
  const markRead = useEngineValue((engine) => engine.markRead);
  const active = useAppActive();
  const ids = JSON.stringify(threads === null ? [] : [threads].flat());

  useEffect(() => {
    const shown: string[] = JSON.parse(ids);
    if (shown.length === 0) return;
    const screen = {};
    const tell = () => {
      const all = [...new Set([...onScreen.values()].flat())];
      detached('thread.setActive', setActiveThread(all.length > 0 ? all : null));
    };
    onScreen.set(screen, shown);
    tell();
    return () => {
      onScreen.delete(screen);
      tell();
    };
  }, [ids, setActiveThread]);

  // Also for what came while the operator was elsewhere with the conversation open.
  useEffect(() => {
    if (!active) return;
    const read = () => {
      for (const id of JSON.parse(ids) as string[]) detached('thread.markRead', markRead(id));
    };
    read();
    return appFront.watchFocus(() => appFront.hasFocus() && read());
  }, [ids, active, markRead]);
}
