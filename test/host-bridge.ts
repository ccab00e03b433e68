import type { CommandGroup, EmitEvent } from '../host/command';
import { CommandTable } from '../host/command-table';

/**
 * Gives the code under test the abilities of the desktop host, as the station has them in the host's own process.
 * Answers how to take them away again.
 */
export function lendHostCommands(...groups: readonly ((emit: EmitEvent) => CommandGroup)[]): () => Promise<void> {
  const table = new CommandTable();
  for (const group of groups) table.add(group(table.emit));
  globalThis.__APRS_BRIDGE__ = table.forStation;
  return async () => {
    await table.stop();
    globalThis.__APRS_BRIDGE__ = undefined;
  };
}
