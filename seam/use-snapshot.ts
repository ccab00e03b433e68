import { useRef, useSyncExternalStore } from 'react';
import { keepUnchanged } from './keep-unchanged';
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
  const last = useRef<Part | undefined>(undefined);
  const current = () => {
    last.current = keepUnchanged(last.current, read(snapshot.get())) as Part;
    return last.current;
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
