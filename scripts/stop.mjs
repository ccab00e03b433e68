/** `npm stop [-- --data DIR]`: stops the station that runs on a data directory, also one that no terminal shows. */
import { existsSync } from 'node:fs';
import { databaseOpens } from './bindings.mjs';
import { command, Failure } from './command.mjs';
import { readHostOptions } from './host-options.mjs';
import { PROJECT } from './project.mjs';

await command(async () => {
  const options = readHostOptions();
  if (options === null) return;
  if (!existsSync(`${PROJECT}/build/host`)) throw new Failure('No station was ever started from this folder.');
  const { stopStation } = await import('../build/host/run-host.mjs');
  // Another version of Node.js would first build the binding anew: minutes and internet, only to stop.
  return stopStation(options, await databaseOpens());
});
