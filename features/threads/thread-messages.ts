import { useEffect, useState } from 'react';
import { useEngineValue, useThreadsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { timeOfDay } from '../../foundation/time/timing';
import type { Message } from '../../storage';
import { useFollowedThread } from './active-thread';

/** Stands for the messages until they are there. */
export const NOT_LOADED: readonly Message[] = [];

/**
 * The newest messages of a conversation, oldest first, for screens that read from it without showing it. None is left out
 * that came within `wholeMs`.
 */
export function useThreadMessages(threadId: string | null, wholeMs = 0): readonly Message[] {
  const messagesFor = useEngineValue((engine) => engine.messagesFor);
  const threads = useThreadsValue((view) => view.threads);
  const changedAt = useThreadsValue((view) => view.changedAt);
  useFollowedThread(threadId);
  const [read, setRead] = useState<{ readonly threadId: string; readonly messages: readonly Message[] } | null>(null);
  // What is new in a conversation changes the list of them; how far a message has come is told for those that are followed.
  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew with both
  useEffect(() => {
    if (threadId === null) return;
    let wanted = true;
    const since = wholeMs > 0 ? timeOfDay() - wholeMs : undefined;
    const asked = messagesFor(threadId, since).then((messages) => {
      if (wanted) setRead({ threadId, messages });
    });
    detached('thread.messagesFor', asked);
    return () => {
      wanted = false;
    };
  }, [threadId, wholeMs, threads, changedAt, messagesFor]);
  return read && read.threadId === threadId ? read.messages : NOT_LOADED;
}
