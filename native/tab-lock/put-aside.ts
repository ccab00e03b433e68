let isPrepared = false;

/**
 * Safari puts a page that is left aside, to bring it back as it was. It takes the lock from it, but leaves the database's
 * files to its worker, and no other page of the site could open them. So workers end there as they do with a closed page,
 * and a page that comes back starts anew. Has to be called before they start.
 */
export function endWhenPutAside(): void {
  if (isPrepared) return;
  isPrepared = true;
  const running = new Set<Worker>();
  // SQLite's library keeps its worker to itself.
  globalThis.Worker = class extends Worker {
    constructor(...options: ConstructorParameters<typeof Worker>) {
      super(...options);
      running.add(this);
    }

    override terminate(): void {
      running.delete(this);
      super.terminate();
    }
  };
  addEventListener('pagehide', ({ persisted }) => {
    if (persisted) for (const worker of running) worker.terminate();
  });
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
}
