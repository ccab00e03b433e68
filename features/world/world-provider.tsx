import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { API_BASE_URL, HAS_BACK_END } from '../../foundation/build-settings';
import { Published } from '../../seam/service';
import { useSnapshot } from '../../seam/use-snapshot';
import { createWorldClient } from './world-client';
import { LiveWorldFeed, NO_WORLD, type WorldFeed } from './world-feed';

const WorldContext = createContext<WorldFeed>(NO_WORLD);

/** The back-end's stations, which this station may never hear itself. */
export function useWorld(): WorldFeed {
  return useContext(WorldContext);
}

/** Holds what a window knows of the world, for all of its screens. */
export function WorldProvider({ children }: { readonly children: ReactNode }) {
  const store = useEngineValue((engine) => (HAS_BACK_END ? engine.worldCache() : null));
  const isWanted = useEngineValue(({ config }) => config.worldEnabled);
  // A window that has found its station again has another one of these, and begins anew.
  const auth = useEngineValue((engine) => engine.installAuth);
  const feed = useMemo(
    () => store && new LiveWorldFeed(store, createWorldClient({ baseUrl: API_BASE_URL, auth })),
    [store, auth],
  );
  const enabled = feed !== null && isWanted;
  useEffect(() => (feed && enabled ? feed.run() : undefined), [feed, enabled]);

  const state = useSnapshot(feed?.state ?? UNKNOWN);
  const world = useMemo(
    () => (feed && enabled ? { ...feed.operations, ...state, enabled } : { ...NO_WORLD, ...state }),
    [feed, enabled, state],
  );
  return <WorldContext value={world}>{children}</WorldContext>;
}

const UNKNOWN = new Published({ online: null, version: 0 });
