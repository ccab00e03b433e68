import type { HostBridge } from '../foundation/desktop';
import type { CommandTable } from './command-table';

/** The host's commands and events as one window has them. What it listens to ends with it. */
export function windowBridge({ forWindows }: CommandTable, gone: AbortSignal): HostBridge {
  return {
    invoke: forWindows.invoke,
    async listen(event, handler) {
      const end = await forWindows.listen(event, handler);
      gone.addEventListener('abort', end);
      return end;
    },
  };
}
