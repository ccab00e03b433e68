import { keepUnchanged } from './keep-unchanged';

/** The newest state of something. A new object stands for a change; what hasn't changed inside it stays the same object. */
export interface Snapshot<T> {
  readonly get: () => T;
  /** Calls after every change, until the function that it answers is called. */
  readonly subscribe: (changed: () => void) => () => void;
}

/** Something that happens once, such as a message that has just come in. Whoever isn't listening then misses it. */
export interface Events<T> {
  readonly listen: (handler: (event: T) => void) => () => void;
}

/** The owner's side of a snapshot. */
export class Published<T> implements Snapshot<T> {
  private current: T;
  private readonly listeners = new Set<() => void>();

  constructor(initial: T) {
    this.current = initial;
  }

  readonly get = (): T => this.current;

  readonly subscribe = (changed: () => void): (() => void) => subscribe(this.listeners, changed);

  /** Setting an equal state changes nothing and wakes nobody. */
  set(next: T): void {
    const kept = keepUnchanged(this.current, next);
    if (Object.is(kept, this.current)) return;
    this.current = kept;
    for (const changed of [...this.listeners]) changed();
  }

  update(change: (current: T) => T): void {
    this.set(change(this.current));
  }
}

/** The same for events. */
export class Announced<T> implements Events<T> {
  private readonly listeners = new Set<(event: T) => void>();

  readonly listen = (handler: (event: T) => void): (() => void) => subscribe(this.listeners, handler);

  announce(event: T): void {
    for (const handler of [...this.listeners]) handler(event);
  }
}

// A subscription is a function of its own, so that the same handler can subscribe twice and end each by itself.
function subscribe<Args extends unknown[]>(
  listeners: Set<(...args: Args) => void>,
  handler: (...args: Args) => void,
): () => void {
  const subscription = (...args: Args) => handler(...args);
  listeners.add(subscription);
  return () => listeners.delete(subscription);
}
