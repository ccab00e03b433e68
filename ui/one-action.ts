import { useState } from 'react';

export interface OneAction<Action extends string> {
  readonly busy: Action | null;
  /** Does nothing while another action is under way. */
  run(action: Action, work: () => Promise<void>): Promise<void>;
}

/** For a page whose actions take a while and of which only one may be under way. */
export function useOneAction<Action extends string>(): OneAction<Action> {
  const [busy, setBusy] = useState<Action | null>(null);
  return {
    busy,
    async run(action, work) {
      if (busy !== null) return;
      setBusy(action);
      try {
        await work();
      } finally {
        setBusy(null);
      }
    },
  };
}
