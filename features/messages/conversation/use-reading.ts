import { startTransition, useCallback, useEffect, useRef, useState } from 'react';
import { useEngineValue, useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import type { ConversationPart, Message, Stretch } from '../../../storage';

/** As many as the station gives of the newest. */
const NEWEST = 200;
const PAGE = 100;
/** Of more than these, the ones farthest from the reader are let go: he can scroll back to them as well. */
const MOST = 500;

/** What is on screen of a conversation: its newest messages, until the reader scrolls back or is led to an older one. */
export interface Reading {
  /** Oldest first; null until they have been read once. */
  readonly messages: readonly Message[] | null;
  readonly hasOlder: boolean;
  readonly hasNewer: boolean;
  readonly readOlder: () => void;
  readonly readNewer: () => void;
  /** Told when the reader leaves the end, and when he wants to be there. */
  readonly follow: (atEnd: boolean) => void;
}

interface Part extends ConversationPart {
  readonly of: Stretch;
}

/** `ledTo` is the id of the message that the conversation is opened at. */
export function useReading(threadId: string, newest: readonly Message[] | null, ledTo: string | null): Reading {
  const messagesWithin = useEngineValue((engine) => engine.messagesWithin);
  const changedAt = useThreadsValue((view) => view.changedAt);
  const { stretch, setStretch, isSought } = useStretch(ledTo);
  const [part, setPart] = useState<Part | null>(null);
  const wanted = useRef(stretch);
  wanted.current = stretch;

  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew when something has changed in the conversation
  useEffect(() => {
    if (!stretch) return;
    const show = (answer: ConversationPart) => {
      if (wanted.current !== stretch) return;
      const { messages } = answer;
      // Whoever scrolls up and leaves the page so for weeks would have all that comes in drawn below. It ends before he can
      // have read on to where it is cut.
      if (stretch.to === null && messages.length > MOST) {
        setStretch({ from: messages[0]!.createdAt, to: messages[MOST - 1]!.createdAt });
        return;
      }
      // Many messages take a while to draw, and the reader goes on scrolling meanwhile.
      startTransition(() =>
        setPart((before) => ({
          ...answer,
          messages: keepUnchanged(before?.messages ?? [], answer.messages),
          of: stretch,
        })),
      );
    };
    detached('thread.messagesWithin', messagesWithin(threadId, stretch).then(show));
  }, [threadId, stretch, newest, changedAt, messagesWithin]);

  const atEnd = { messages: newest, hasOlder: (newest?.length ?? 0) >= NEWEST, hasNewer: false };
  const shown = stretch && part ? part : isSought || stretch?.to ? { ...atEnd, messages: null } : atEnd;
  const { messages, hasOlder, hasNewer } = shown;
  const isReading = (stretch?.older || stretch?.newer) && part?.of !== stretch;

  const follow = useCallback(
    (isAtEnd: boolean) => {
      const first = newest?.[0];
      if (isAtEnd) {
        setStretch(null);
        setPart(null);
      } else if (first && newest.length >= NEWEST) {
        // What comes in now would push out what he reads.
        setStretch((before) => before ?? { from: first.createdAt, to: null });
      }
    },
    [newest, setStretch],
  );

  function readOlder() {
    const first = messages?.[0];
    if (!first || isReading || !hasOlder) return;
    const last = messages.length > MOST ? messages[MOST - PAGE] : null;
    setStretch({ from: first.createdAt, to: last?.createdAt ?? stretch?.to ?? null, older: PAGE });
  }

  function readNewer() {
    const last = messages?.at(-1);
    const first = messages?.at(-(MOST - PAGE)) ?? messages?.[0];
    if (!first || !last || isReading || !hasNewer) return;
    setStretch({ from: first.createdAt, to: last.createdAt, newer: PAGE });
  }

  return { messages, hasOlder, hasNewer, readOlder, readNewer, follow };
}

/** The part of the conversation that was asked for; null is its end. */
function useStretch(ledTo: string | null) {
  const messageById = useEngineValue((engine) => engine.messageById);
  const [stretch, setStretch] = useState<Stretch | null>(null);
  const [found, setFound] = useState<string | null>(null);
  useEffect(() => {
    // Once is enough: the reader may have gone on when the window finds its station again.
    if (ledTo === null || ledTo === found) return;
    let wanted = true;
    const go = (message: Message | null) => {
      if (!wanted) return;
      setFound(ledTo);
      const at = message?.createdAt;
      setStretch(at === undefined ? null : { from: at, to: at, older: PAGE, newer: PAGE });
    };
    detached('thread.messageById', messageById(ledTo).then(go));
    return () => {
      wanted = false;
    };
  }, [ledTo, found, messageById]);
  return { stretch, setStretch, isSought: found !== ledTo };
}
