import { useSyncExternalStore } from 'react';
import type { Snapshot } from './service';

/** The newest state of a service's snapshot; the component is drawn again when it changes. */
export function useSnapshot<T>(snapshot: Snapshot<T>): T {
  return useSyncExternalStore(snapshot.subscribe, snapshot.get, snapshot.get);
}
