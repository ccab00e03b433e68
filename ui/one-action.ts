import { useRef, useState } from 'react';

export interface OneAction<Action extends string> {
  readonly busy: Action | null;
  /** Answers what the work does. While another action is under way it does nothing and answers undefined. */
  run<Answer>(action: Action, work: () => Promise<Answer>): Promise<Answer | undefined>;
}

/** For a page whose actions take a while and of which only one may be under way. */
export function useOneAction<Action extends string>(): OneAction<Action> {
  const [busy, setBusy] = useState<Action | null>(null);
  // Two presses may come before the page is drawn again.
  const running = useRef(false);
  return {
    busy,
    async run(action, work) {
      if (running.current) return undefined;
      running.current = true;
      setBusy(action);
      try {
        return await work();
      } finally {
        running.current = false;
        setBusy(null);
      }
    },
  };
}
