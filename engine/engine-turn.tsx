import { type ReactNode, useLayoutEffect, useState } from 'react';
import { backgroundLink } from './background/background-link';

/** "app" runs its station under a window, "host" without one. */
export type EngineOwner = 'app' | 'host';

interface Holder {
  readonly owner: EngineOwner;
  readonly released: Promise<void>;
}

/**
 * A phone's script may be asked for a station by a window and by the background service at the same time. Only one can
 * have the database and the links, so they take turns; the service makes way for a window.
 */
let holder: Holder | null = null;

export function engineTurnHolder(): EngineOwner | null {
  return holder?.owner ?? null;
}

/** Waits for the turn. Answers how to give it back. */
export async function takeEngineTurn(owner: EngineOwner, stopHost: () => Promise<void>): Promise<() => void> {
  while (holder) {
    if (owner === 'app' && holder.owner === 'host') void stopHost();
    await holder.released;
  }
  return claimTurn(owner);
}

function claimTurn(owner: EngineOwner): () => void {
  let tellReleased = () => {};
  const released = new Promise<void>((resolve) => {
    tellReleased = resolve;
  });
  const claimed = { owner, released };
  holder = claimed;
  return () => {
    if (holder === claimed) holder = null;
    tellReleased();
  };
}

/** Whether the owner has the turn now. */
export function useEngineTurn(
  owner: EngineOwner,
  stopHost: () => Promise<void>,
  isHostRunning: () => boolean,
): boolean {
  const [hasTurn, setHasTurn] = useState(() => holder === null && !(owner === 'app' && isHostRunning()));
  useLayoutEffect(() => {
    let release: (() => void) | null = null;
    let gone = false;
    const mustStopHost = owner === 'app' && isHostRunning();
    if (mustStopHost) void stopHost();
    if (holder === null && !mustStopHost) {
      release = claimTurn(owner);
      setHasTurn(true);
    } else {
      setHasTurn(false);
      void takeEngineTurn(owner, stopHost).then((taken) => {
        if (gone) return taken();
        release = taken;
        setHasTurn(true);
      });
    }
    return () => {
      gone = true;
      release?.();
    };
  }, [owner, stopHost, isHostRunning]);
  return hasTurn;
}

interface EngineTurnProps {
  readonly owner: EngineOwner;
  readonly children: ReactNode;
}

/** Shows its children while their owner may run a station, and nothing before. */
export function EngineTurn({ owner, children }: EngineTurnProps): ReactNode {
  return useEngineTurn(owner, backgroundLink.stopEngineHost, backgroundLink.isEngineHostRunning) ? children : null;
}
