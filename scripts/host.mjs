/** Runs the host as it was built last. */
import { command } from './command.mjs';
import { readHostOptions } from './host-options.mjs';
// It has the same settings as the page.
import './project.mjs';

process.setSourceMapsEnabled(true);

await command(async () => {
  const options = readHostOptions();
  if (options === null) return;
  const { runHost } = await import('../build/host/run-host.mjs');
  process.exit(await runHost(options));
});
