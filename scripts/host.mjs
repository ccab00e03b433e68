/** Runs the host as it was built last. */
import { existsSync } from 'node:fs';
import { command } from './command.mjs';
import { readHostOptions } from './host-options.mjs';
// It has the same settings as the page.
import './project.mjs';

process.setSourceMapsEnabled(true);

// An upgrade by Homebrew deletes the folder of this version while the station runs. Its link to the newest one stays.
const lasting = process.execPath.replace(/\/Cellar\/([^/]+)\/[^/]+\//, '/opt/$1/');
if (existsSync(lasting)) process.execPath = lasting;

await command(async () => {
  const options = readHostOptions();
  if (options === null) return;
  const { runHost } = await import('../build/host/run-host.mjs');
  process.exit(await runHost(options));
});
