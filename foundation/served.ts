import { useSyncExternalStore } from 'react';

interface Source<T> {
  readonly get: () => T;
  readonly subscribe: (changed: () => void) => () => void;
}

/** What the back-end keeps and the whole app may read. In the desktop host the station has it, and its windows follow. */
export class Served<T> implements Source<T> {
  private current: T;
  private readonly listeners = new Set<() => void>();

  /** What holds until the back-end has answered once. */
  constructor(initial: T) {
    this.current = initial;
  }

  readonly get = (): T => this.current;

  readonly subscribe = (changed: () => void): (() => void) => {
    this.listeners.add(changed);
    return () => {
      this.listeners.delete(changed);
    };
  };

  publish(next: T): void {
    this.current = next;
    for (const changed of [...this.listeners]) changed();
  }

  /** For a window of the desktop host, before it shows its first screen. */
  follow(station: Source<T>): void {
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
