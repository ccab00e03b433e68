import { useSyncExternalStore } from 'react';
import { Published, type Snapshot } from '../state/published';

/** What the back-end keeps and the whole app may read. In the desktop host the station has it, and its windows follow. */
export class Served<T> extends Published<T> {
  publish(next: T): void {
    this.set(next);
  }

  /** For a window of the desktop host, before it shows its first screen. */
  follow(station: Snapshot<T>): void {
    const take = () => this.publish(station.get());
    take();
    station.subscribe(take);
  }
}

/** Has the component drawn again whenever `read` finds something else. */
export function useServed<T, Part>({ get, subscribe }: Served<T>, read: (served: T) => Part): Part {
  const current = () => read(get());
  return useSyncExternalStore(subscribe, current, current);
}
