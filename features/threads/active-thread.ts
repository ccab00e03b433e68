import { useEffect } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { appFront } from '../../native/app-front';
import { useAppActive, useScreenFocused } from '../../ui';

/** By what shows them: a station's page beside a conversation may show one of its own. */
const onScreen = new Map<object, readonly string[]>();
/** By what takes something from them without showing them. */
const readFrom = new Map<object, readonly string[]>();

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
    return nameThreads(onScreen, shown, (all) => setActiveThread(all.length > 0 ? all : null));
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

/** Has the station tell how far the messages of a thread have come, though nobody reads it by that. */
export function useFollowedThread(threadId: string | null): void {
  const followThreads = useEngineValue((engine) => engine.followThreads);
  useEffect(() => {
    if (threadId !== null) return nameThreads(readFrom, [threadId], followThreads);
  }, [threadId, followThreads]);
}

function nameThreads(
  named: Map<object, readonly string[]>,
  threads: readonly string[],
  tell: (all: readonly string[]) => Promise<void>,
): () => void {
  const screen = {};
  const tellAll = () => detached('thread.setActive', tell([...new Set([...named.values()].flat())]));
  named.set(screen, threads);
  tellAll();
  return () => {
    named.delete(screen);
    tellAll();
  };
}
