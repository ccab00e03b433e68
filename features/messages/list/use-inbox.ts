/*
 * Joins the latest conversations, which arrive live from the engine, with older ones read on
 * request through listThreads. An effect reads the older part again when the live part, the
 * filter, the kinds or the number of pages changes. The two are then merged without duplicates.
 */
import { useEffect, useMemo, useState } from 'react';
import { useEngineValue, useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import type { Thread, ThreadKind } from '../../../storage';

const PAGE = 100;
const TYPING_PAUSE_MS = 220;
/**
 * One shared empty array, so setting it again while it is already the state causes no new render.
 */
const NONE: readonly Thread[] = [];

interface Inbox {
  readonly threads: readonly Thread[];
  readonly readOn: () => void;
}

/** The latest conversations, which the station tells by itself, and below them as many older ones as are scrolled to. */
export function useInbox(kinds: ReadonlySet<ThreadKind>, filter: string): Inbox {
  const listThreads = useEngineValue((engine) => engine.listThreads);
  const latest = useThreadsValue((view) => view.threads);
  const changedAt = useThreadsValue((view) => view.changedAt);
  const [older, setOlder] = useState(NONE);
  const [pages, setPages] = useState(1);
  // With fewer than 100 latest conversations there is nothing older to ask for. From 100 on, the
  // last one's time is where the older ones begin.
  const until = latest.length < PAGE ? null : latest.at(-1)!.lastActivityAt;
  // A string compares by value, so a new Set with the same kinds, in whatever order, doesn't start
  // another read.
  const wanted = JSON.stringify([...kinds].sort());
  const text = filter.trim();

  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew when something has changed in the conversations
  useEffect(() => {
    if (until === null) {
      setOlder(NONE);
      return;
    }
    // Cleared on cleanup, so a slow answer to an earlier filter can't replace a newer one.
    let current = true;
    const read = async () => {
      // Each read starts at the boundary again with a larger limit: page 3 asks for 300, not for
      // the third hundred.
      const answer = await listThreads({ until, kinds: JSON.parse(wanted), text, limit: pages * PAGE });
      if (current) setOlder((before) => keepUnchanged(before, answer));
    };
    const timer = setTimeout(() => detached('messages.listThreads', read()), text === '' ? 0 : TYPING_PAUSE_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [latest, changedAt, until, wanted, text, pages, listThreads]);

  const threads = useMemo(() => {
    const ids = new Set(latest.map(({ id }) => id));
    return older.length === 0 ? latest : [...latest, ...older.filter(({ id }) => !ids.has(id))];
  }, [latest, older]);
  // A full answer hints at more. With 100 older ones on page 1 it goes on to page 2; with 73 it
  // does nothing.
  return { threads, readOn: () => older.length >= pages * PAGE && setPages(pages + 1) };
}
