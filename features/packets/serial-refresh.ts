export interface SerialRefresh<T> {
  /** Runs now, or once more after the run that is going on. */
  request(value: T): void;
  /** No run starts afterwards, and the one that is going on is no longer wanted. */
  dispose(): void;
  readonly running: boolean;
}

/** `current` tells a run after each wait whether its result is still wanted. */
type RefreshRun<T> = (value: T, current: () => boolean) => Promise<void>;

/** Reads something again and again, never twice at a time. However many requests come in during a run, one run follows. */
export function createSerialRefresh<T>(
  run: RefreshRun<T>,
  onError: (error: unknown) => void,
  isEqual: (a: T, b: T) => boolean = Object.is,
): SerialRefresh<T> {
  let latest: T;
  let running = false;
  let pending = false;
  let disposed = false;

  async function start(): Promise<void> {
    const value = latest;
    running = true;
    pending = false;
    try {
      await run(value, () => !disposed && isEqual(latest, value));
      next();
    } catch (error) {
      next();
      onError(error);
    }
  }

  function next(): void {
    running = false;
    if (pending && !disposed) void start();
  }

  return {
    request(value) {
      if (disposed) return;
      latest = value;
      if (running) pending = true;
      else void start();
    },
    dispose() {
      disposed = true;
      pending = false;
    },
    get running() {
      return running;
    },
  };
}
