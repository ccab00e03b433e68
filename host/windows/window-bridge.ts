import type { HostBridge } from '../../foundation/desktop';
import type { CommandTable } from '../command-table';

/** The host's commands and events as one window has them. What it listens to ends with it. */
export function windowBridge({ forWindows }: CommandTable, gone: AbortSignal): HostBridge {
  return {
    invoke: forWindows.invoke,
    async listen(event, handler) {
      const endListening = await forWindows.listen(event, handler);
      // A window that stays open for days listens and ends listening many times.
      const end = () => {
        gone.removeEventListener('abort', end);
        endListening();
      };
      gone.addEventListener('abort', end);
      if (gone.aborted) end();
      return end;
    },
  };
}
