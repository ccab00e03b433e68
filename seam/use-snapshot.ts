import { useRef, useSyncExternalStore } from 'react';
import { keepUnchanged } from '../foundation/state/keep-unchanged';
import type { Snapshot } from './service';

/** The newest state of a service's snapshot; the component is drawn again when it changes. */
export function useSnapshot<T>(snapshot: Snapshot<T>): T {
  return useSyncExternalStore(snapshot.subscribe, snapshot.get, snapshot.get);
}

/**
 * What `read` finds in a snapshot. The component is drawn again only when it finds something else, so rows of long lists
 * don't follow every change of what they read one thing of.
 */
export function useSnapshotPart<T, Part>(snapshot: Snapshot<T>, read: (state: T) => Part): Part {
  const last = useRef<{ readonly state: T; readonly read: (state: T) => Part; readonly part: Part } | null>(null);
  const current = () => {
    const state = snapshot.get();
    // React asks several times for every drawing, and some look through thousands of stations.
    if (last.current?.state === state && last.current.read === read) return last.current.part;
    const part = keepUnchanged(last.current?.part, read(state)) as Part;
    last.current = { state, read, part };
    return part;
  };
  return useSyncExternalStore(snapshot.subscribe, current, current);
}

/** The newest state while somebody looks. Else it stays as it was, and nothing is drawn for what comes in. */
export function useSnapshotWhile<T>(snapshot: Snapshot<T>, looking: boolean): T {
  const held = useRef<T | undefined>(undefined);
  const current = () => {
    if (looking || held.current === undefined) held.current = snapshot.get();
    return held.current;
  };
  return useSyncExternalStore(looking ? snapshot.subscribe : never, current, current);
}

const never = () => () => {};
