import { useCallback, useEffect, useState } from 'react';
import { useEngineValue, useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import type { Thread } from '../../../storage';

interface FoundThread {
  /** Null where there is none, or until it has been read. */
  readonly thread: Thread | null;
  readonly isKnown: boolean;
  /** For one that is archived or long past: the station doesn't tell what other devices change there. */
  readonly reload: () => void;
}

/** The record of a conversation, wherever it stands. */
export function useThread(id: string): FoundThread {
  const threadById = useEngineValue((engine) => engine.threadById);
  const listed = useThreadsValue(({ threads }) => threads.find((thread) => thread.id === id) ?? null);
  const changedAt = useThreadsValue((view) => view.changedAt);
  const [found, setFound] = useState<{ readonly id: string; readonly thread: Thread | null } | null>(null);

  const reload = useCallback(() => {
    detached(
      'thread.threadById',
      threadById(id).then((thread) => setFound((before) => keepUnchanged(before, { id, thread: thread ?? null }))),
    );
  }, [id, threadById]);
  const isElsewhere = changedAt !== null && listed === null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew when something has changed in the conversation
  useEffect(() => {
    if (isElsewhere) reload();
  }, [isElsewhere, changedAt, reload]);

  const known = found?.id === id ? found : null;
  return { thread: listed ?? known?.thread ?? null, isKnown: listed !== null || known !== null, reload };
}
