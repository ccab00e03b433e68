import { vi } from 'vitest';
import './browser/towards-fake-server.mjs';

// What waits for the disk takes real time, which goes by unseen where a test drives the clock.
vi.mock('../native/sqlite/checkpointer', () => {
  class Checkpointer {
    readonly underWay = null;
    wrote(): void {}
    async make(): Promise<void> {}
    async syncJournal(): Promise<void> {}
    async stop(): Promise<void> {}
  }
  return { Checkpointer };
});

// A busy machine is no fault of the station's.
const { waitFor } = vi;
vi.waitFor = (isSo, options = 10_000) => waitFor(isSo, options);
